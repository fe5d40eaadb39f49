! A statement that waits for a lock after it has run program code keeps its values: the code doesn't run again.
KEYED "customers",6,0,-200; KEYED "no",2,0,-50
OPEN (1)"customers"; WRITE (1,KEY="C1")"new"; OPEN (2)"no"; WRITE (2,KEY="no")100
DEF CLASS "Counter"
METHOD Next() NEXT_ONE
METHOD Tick() TICK FOR EVENT "Timeout"
END_DEF
C=NEW("Counter")

! An event or an interrupt changes the value that the code has calculated.
DEF OBJECT S,"*system"
ON EVENT FROM S PROCESS C
SETESC ASKED
FOR WAY=1 TO 7
GOSUB HELD
%TAKEN=0; %TEXT$="before"
IF WAY<4 THEN ENABLE EVENT TIME_OF_DAY=.1 ELSE SHELL "(sleep .3; kill -INT $PPID) &"
SWITCH WAY
CASE 1
CASE 4; WRITE (1,KEY="C1",RETRY=9)FNONE(1),%TEXT$; BREAK
CASE 2
CASE 5; WRITE (1,KEY="C1",RETRY=9)C'Next(),%TEXT$; BREAK
CASE 3; SET_CHANNEL (1)PROGRAM "numbers"; WRITE (1,KEY="C1",RETRY=9)%TEXT$; BREAK
CASE 6; SET_CHANNEL (1)PROGRAM "numbers"; REMOVE (1,KEY="C1",RETRY=9); WRITE (1,KEY="C1")"again"; BREAK
CASE 7; SELECT A$ FROM "customers" BEGIN MID("C"+STR(FNONE(1)),1,1)+"1"; RECORDS++; NEXT RECORD; BREAK
END_SWITCH
WHILE ASKED<WAY-3; WAIT .02; WEND
DISABLE EVENT TIME_OF_DAY; CLOSE (1); OPEN (1)"customers"
READ (1,KEY="C1")A$,B$; READ (2,KEY="no")N; PRINT WAY,": ",A$,B$,N,%TAKEN,ASKED
NEXT WAY
! =>  1: 100before 101 89 0
! =>  2: 101before 102 89 0
! =>  3: 1before 102 89 0
! =>  4: 102before 103 0 1
! =>  5: 103before 104 0 2
! =>  6: 3again 104 0 3
! =>  7: 3again 105 0 4
PRINT RECORDS ! =>  1
! Records that the code has read are finished, and each ++ counts once.
SERIAL "lines"; OPEN LOCK (4)"lines"; FOR I=1 TO 3; WRITE (4)STR(I); NEXT I; CLOSE (4); OPEN (4)"lines"
OPEN (5)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(5); A$=A$(11); OPEN (6)"[tcp]127.0.0.1;"+A$(1,POS(";"=A$)-1)
READ RECORD (5)A$; WRITE RECORD (6)"abc"; GOSUB HELD; SHELL "(sleep .3; kill -INT $PPID) &"
WRITE (1,KEY="C1",RETRY=9)FNREADS$(1),COUNT++; READ (1,KEY="C1")A$; PRINT A$,FNREADS$(1),ASKED,COUNT ! => 1a2b 5 1

! The waiting ends, also if two processes wait for each other's locks (a deadlock).
GOSUB HELD
WRITE (1,KEY="C1",RETRY=0,BUSY=GAVE_UP)FNONE(1); PRINT "not here"
GAVE_UP: READ (2,KEY="no")N; PRINT ERR,N ! =>  0 106

! Another process has locked the whole file.
KEYED "new",6,0,-200
FOR WAY=1 TO 2
SHELL "printf 'OPEN LOCK (1)$6E6577$; WAIT 1\n' | $VLT_BUILD/vltwin"
UNLOCKED: OPEN (3,RETRY=0,BUSY=LOCKED)"new"; CLOSE (3); WAIT .02; GOTO UNLOCKED
LOCKED: IF WAY=1 THEN REFILE MID("new"+STR(FNONE(1)),1,3); CONTINUE
SELECT A$ FROM "new" BEGIN STR(FNONE(1)); NEXT RECORD
NEXT WAY
READ (2,KEY="no")N; PRINT N ! =>  108
END

HELD: CLOSE (3,ERR=*NEXT)
SHELL "printf 'OPEN (1)$637573746F6D657273$; EXTRACT (1,KEY=$4331$)A$; WAIT 1.3\n' | $VLT_BUILD/vltwin"
FREE: READ (1,KEY="C1",RETRY=0,BUSY=*RETURN)A$
WAIT .02; GOTO FREE
NEXT_ONE: RETURN FNONE(1)
TICK: READ (1,ERR=*PROCEED)B$
%TAKEN=MAX(%TAKEN,ERR); %TEXT$="changed"
RETURN
ASKED: ASKED++; FIRST$=KEF(2); RETURN
DEF FNREADS$(X)
READ (4)A$; READ RECORD (5,SIZ=1)B$; RETURN A$+B$
END_DEF
DEF FNONE(X)
EXTRACT (2,KEY="no")N; WRITE (2,KEY="no")N+1; RETURN N
END_DEF
