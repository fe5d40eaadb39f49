! The trace shows the key that a READ uses, also if an earlier statement has selected it, and keys that weren't found.
KEYED "K",[1:1:4],[2:1:4],0,-60; OPEN (1)"K"
WRITE (1)"a","b"
PRINT 'OPTION'("LogFile","trace.log"),'OPTION'("TraceWdwToLogFile","1"),
PRINT 'OPTION'("DebugWindow","trace suppress program file io enable log all errors"),
READ (1,KNO=1,KEY="b")A$
READ (1,KEY="a",DOM=*NEXT)A$
READ (1,KNO=0,KEY="a")A$
READ (1,KEY="a")A$
PRINT 'OPTION'("DebugWindow","trace file io disable log all errors disable close"),
OPEN (2)"trace.log"
LOOK: READ (2,END=DONE)A$
IF POS("(1) "=A$) THEN A$=MID(A$,POS("(1) "=A$)+4) ELSE A$=MID(A$,POS("Error:"=A$))
PRINT MID(A$,1,POS("   ["=A$)+POS(" Program="=A$)-1); GOTO LOOK
! => KNO=1, KEY="b"
! => KNO=1, KEY="a"
! => Error:11
! => KNO=0, KEY="a"
! => KEY="a"
DONE: END
