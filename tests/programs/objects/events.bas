! not elsewhere: nobody types before the program waits for him
! Events of objects and of the system.
DEF CLASS "Listener"
PROPERTY Count
METHOD Opened(F$,C) Opened FOR EVENT "FileOpen"
METHOD Closed(C) Closed FOR EVENT "FileClose"
METHOD Missing(N$) Missing FOR EVENT "LoadClass"
METHOD Tick() Tick FOR EVENT "Timeout"
METHOD Typed(C) Typed FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"
L=NEW("Listener")
ON EVENT FROM S PROCESS L
SERIAL "data"
OPEN (3)"data"; CLOSE (3)
! Each event has to be enabled.
ENABLE EVENT OPEN
OPEN (3)"data" ! => opened 3
ENABLE EVENT CLOSE 3
CLOSE (3) ! => closed 3
DISABLE EVENT OPEN
ENABLE EVENT LOAD
N=NEW("Made up") ! => wanted: Made up
PRINT N'Name$ ! => made
! The timer runs while the program waits, and errors in its method don't reach the program.
ENABLE EVENT TIME_OF_DAY=.02
WAIT .3
DISABLE EVENT TIME_OF_DAY
PRINT L'Count>=3,ERR ! =>  1 0
! Input is reported before the program reads it, also from a script.
! input: a line
L'Count=0
ENABLE EVENT DATA 0
WHILE L'Count=0; WAIT .01; WEND ! => came: a line
STOP
TYPED: ENTER C; READ A$; PRINT "came: ",A$
Count++
RETURN
OPENED: ENTER F$,C; PRINT "opened",C; RETURN
CLOSED: ENTER C; PRINT "closed",C; RETURN
MISSING: ENTER N$; PRINT "wanted: ",N$
DEF CLASS "Made up"
PROPERTY Name$="made"
END_DEF
RETURN
TICK: Count++
A=1/0
RETURN
