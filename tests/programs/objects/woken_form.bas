! terminals: window remote
! An event's method wakes a form that waits at OBTAIN or INPUT. Keys that the method itself puts into the input buffer are
! for its own questions.
! user: screen later.png
! user: screen later.png
DEF CLASS "Clock"
  METHOD Tick() FOR EVENT "Timeout" TICK
END_DEF
DEF OBJECT S,"*system"; C=NEW("Clock"); ON EVENT FROM S PROCESS C
ENABLE EVENT TIME_OF_DAY=.05
REPEAT; OBTAIN @(0,20),K$; IF CTL=650 THEN N++
UNTIL N=3
REPEAT; INPUT @(0,20),K$; IF CTL=650 THEN N++
UNTIL N=6
PRINT N ! =>  6
END
TICK: PREINPUT 3; PREINPUT "Ann"; INPUT @(0,10),A$; A=CTL; INPUT @(0,11),B$
IF A<>3 OR A$<>"" OR B$<>"Ann" THEN PRINT "got",A,A$,B$
PREINPUT 650; RETURN
