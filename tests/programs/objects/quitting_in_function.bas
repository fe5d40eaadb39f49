! QUIT in an event's method also ends a program that is running a function, or code that the function has called.
! exit: 3
DEF CLASS "Watcher"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
W=NEW("Watcher"); ON EVENT FROM S PROCESS W
ENABLE EVENT TIME_OF_DAY=.05
TOTAL=FNTOTAL(1); PRINT "went on"
END
TICK: PRINT "ends" ! => ends
QUIT_WITH 3
DEF FNTOTAL(N)
CALL "waits"
PRINT "went on in the function"; RETURN N
END_DEF
