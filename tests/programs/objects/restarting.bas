! START in an event's method ends the whole program and begins the next one.
SET_PARAM 'QS'
DEF CLASS "Watcher"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
W=NEW("Watcher"); ON EVENT FROM S PROCESS W
ENABLE EVENT TIME_OF_DAY=.05
WAIT 9
PRINT "went on"
END
TICK: START "second"
! => second
