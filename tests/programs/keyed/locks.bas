! A statement reports a record or file that another process has locked, or waits for it.
FOR F=0 TO 1
N$="F"+STR(F); KEYED N$,4,0,50,OPT=STR(F); OPEN (1)N$
FOR I=1 TO 3; WRITE (1,KEY=CHR(64+I))"r"+CHR(64+I); NEXT I
W$="record"; GOSUB HOLD
READ (1,KEY="A",TIM=0,ERR=BUSYA)R$
BUSYA: L$="held "+STR(ERR)
READ (1,KEY="B")R$; L$=L$+", free "+R$
LOCK (1,TIM=0,ERR=OPENED)
OPENED: L$=L$+", lock "+STR(ERR)
READ (1)R$; L$=L$+", goes on with "+R$
OPEN (2)N$; EXTRACT (2,KEY="C")R$
READ (1,KEY="C",TIM=0,ERR=BUSYC)R$
BUSYC: L$=L$+", own channel "+STR(ERR)
R$=READ_RECORD(1,KEY="C",RETRY=1,ERR=FUNCTION_BUSY)
FUNCTION_BUSY: L$=L$+", function "+STR(ERR)
LOCK OFF; READ (1,KEY="C",TIM=0)R$; LOCK ON; L$=L$+", without locks "+R$
PRINT L$; CLOSE (2)
SERIAL "done"; GOSUB RELEASED
IF F=0 THEN CLOSE (1)
NEXT F
! => held 0, free rB, lock 0, goes on with rC, own channel 0, function 0, without locks rC
! => held 0, free rB, lock 0, goes on with rC, own channel 0, function 0, without locks rC
! EXTRACT of another record unlocks the previous one, also if the new one doesn't exist.
OPEN (2)N$; EXTRACT (2,KEY="A")R$
EXTRACT (1,KEY="A",RETRY=0,ERR=HELDA)R$; PRINT "not reached"
HELDA: EXTRACT (2,KEY="Z",DOM=MISSED)R$; PRINT "not reached"
MISSED: EXTRACT (1,KEY="A",RETRY=0)R$; PRINT R$  ! => rA
CLOSE (2); READ (1,KEY="A")R$
! Each statement is retried as often as its RETRY= says, however long earlier statements have waited.
FOR I=1 TO 2; W$="record"; GOSUB HOLD; SHELL "sleep 0.1; : >done"
READ (1,KEY="A",RETRY=1)R$; PRINT R$; GOSUB RELEASED; NEXT I
! => rA
! => rA
! Changes of variables by a trigger program don't get into a record that was locked at first.
F$=N$; N$="G"; KEYED N$,[1:1:1],0,50; OPEN (2)N$; WRITE (2)"A","old"; SET_CHANNEL (2)PROGRAM "stamp"
W$="record"; GOSUB HOLD; SHELL "sleep 0.1; : >done"
A$="new"; WRITE (2,RETRY=1)"A",A$; GOSUB RELEASED
READ (2,KEY="A")*,R$; PRINT R$,A$,%STAMPS; CLOSE (2); N$=F$  ! => newstamp 1
! Closing the first channel of a file removes all its locks.
OPEN (2)N$; CLOSE (1); LOCK (2,RETRY=0); PRINT "alone"  ! => alone
UNLOCK (2); OPEN (1)N$; CLOSE (2)
! A transaction locks the whole file, also after a statement that had to read the changes of others. A process that
! has just written can still close the file.
W$="all"; GOSUB HOLD; SERIAL "done"; GOSUB RELEASED; WRITE (1,KEY="A")"rA"; GOSUB HOLD
EXTRACT (1,KEY="A",RETRY=0,ERR=BUSYE)R$; PRINT "not reached"
BUSYE: PRINT ERR; CLOSE (1); OPEN (1)N$          ! =>  0
READ (1,KEY="A")R$; PRINT R$                     ! => rA
WRITE (1,KEY="X",RETRY=0,ERR=BUSYT)"x"; PRINT "not reached"
BUSYT: PRINT ERR                                 ! =>  0
SETESC CTRLC
SHELL "sleep 0.1; kill -INT "+STR(SYSTEM_INFO(89))
WRITE (1,KEY="X")"x"; PRINT KEL(1),KEP(1)
! => interrupted
! => XT
GOSUB RELEASED
END
CTRLC:
PRINT "interrupted"; SERIAL "done"
RETURN
HOLD:
SHELL """$VLT_BUILD/vltwin"" holder -ARG "+N$+" "+W$
NOTYET: WAIT 0.02; OPEN (9,ERR=NOTYET)"held"; CLOSE (9)
RETURN
RELEASED:
WAIT 0.02; OPEN (9,ERR=GONE)"held"; CLOSE (9); GOTO RELEASED
GONE: ERASE "done"; RETURN
