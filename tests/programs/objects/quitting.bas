! QUIT in an event's method ends the program immediately, even while it waits.
DEF CLASS "Watcher"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
W=NEW("Watcher"); ON EVENT FROM S PROCESS W
ENABLE EVENT TIME_OF_DAY=.05
WAIT 9
PRINT "went on"
END
TICK: PRINT "ends" ! => ends
QUIT
