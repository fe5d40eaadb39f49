! SELECT loops whose bodies change the file that they read.
DIM F$[1:4]; F$[1]="*memory*;[1:1:1],[2:1:5]"; F$[2]="old"; F$[3]="new"; F$[4]="wide"
KEYED "old",[1:1:1],[2:1:5],0,-60; KEYED "new",[1:1:1],[2:1:5],0,-60,OPT="1"; KEYED "wide",[1:1:1],[2:1:5],0,-60,OPT="2"
FOR F=1 TO 4
OPEN (1)F$[F]; WRITE (1)"1","open"; WRITE (1)"2","error"; WRITE (1)"3","open"; WRITE (1)"4","hold"
SELECT NO$ FROM 1,KNO=1 BEGIN "open" END "open"
WRITE (1)NO$,"done"
NEXT RECORD
GOSUB SHOW; CLOSE (1)
! => 1done 2error 3done 4hold
! => 1done 2error 3done 4hold
! => 1done 2error 3done 4hold
! => 1done 2error 3done 4hold
NEXT F

! A loop on another channel doesn't meet a record again whose key the program has raised, but it meets new ones.
KEYED "prices",[1:1:1],[2:1:3],0,-60; OPEN (1)"prices"
FOR I=1 TO 4; WRITE (1)STR(I),STR(I*10:"000"); NEXT I
SELECT NO$,P$ FROM "prices",KNO=1 BEGIN ""
PRINT NO$," ",; WRITE (1)NO$,STR(NUM(P$)+15:"000"); IF NO$="2" THEN WRITE (1)"9","500"
NEXT RECORD
GOSUB SHOW ! => 1 2 3 4 9 1025 2035 3045 4055 9515
! The same if the program replaces the record by removing and adding it.
SELECT NO$,P$ FROM "prices",KNO=1 BEGIN ""
PRINT NO$," ",; REMOVE (1,KEY=NO$,KNO=0); WRITE (1)NO$,STR(NUM(P$)+15:"000"); IF N++>9 THEN BREAK
NEXT RECORD
GOSUB SHOW ! => 1 2 3 4 9 1040 2050 3060 4070 9530

! A thousand prices are raised once each, while a condition reads the file in a loop of its own.
KEYED "many",[1:1:4],[2:1:6],0,-60; OPEN (4)"many"; N=0; SUM=0
FOR I=1 TO 1000; WRITE (4)STR(I:"0000"),STR(I*10:"000000"); NEXT I
SELECT NO$,P$ FROM 4,KNO=1 BEGIN "" WHERE FNFIRST("0003")
WRITE (4)NO$,STR(NUM(P$)+3333:"000000"); N++
NEXT RECORD
SELECT NO$,P$ FROM 4,KNO=0 BEGIN ""
SUM+=NUM(P$)-NUM(NO$)*10
NEXT RECORD
PRINT N,SUM ! =>  1000 3333000

! The body may lock its record, look for another one by a key that doesn't exist, or select another key.
N=0; SELECT NO$ FROM 1,KNO=1 BEGIN ""
EXTRACT (1,KEY=NO$,KNO=0)X$; FIND (1,KEY="7",KNO=0,DOM=*NEXT)X$
READ (1,KEY="7",KNO=0,DOM=*NEXT)X$
N++; IF N>9 THEN BREAK
NEXT RECORD
PRINT N ! =>  5
! A condition may select another key. The loop still ends at its last key.
READ (1,KEY="",KNO=0,DOM=*NEXT)X$
SELECT NO$ FROM 1 BEGIN "" END "3" WHERE FNOTHER
PRINT NO$,
NEXT RECORD
PRINT ! => 123
! A trigger program adds the record with which the loop begins.
KEYED "added",[1:1:1],0,-60; OPEN (5)"added"; WRITE (5)"2"; WRITE (5)"5"; SET_CHANNEL (5)PROGRAM "add"
SELECT X$ FROM 5 BEGIN "1"
PRINT X$,
NEXT RECORD
PRINT ""; CLOSE (5) ! => 25
! The body reads further records, or moves to the next group.
SELECT NO$ FROM 1,KNO=1 BEGIN ""
PRINT NO$,; IF NO$="1" THEN READ (1,KNO=1)X$; PRINT X$,
IF NO$="3" THEN READ (1,KEY="100",DOM=*NEXT)X$
NEXT RECORD
PRINT ! => 1239
! Loops that GOTO has left don't slow down those that follow.
N=0; X=TIMER(0)
ONCE_MORE: N++; SELECT NO$ FROM 1,KNO=0 BEGIN ""
IF N<40000 THEN GOTO ONCE_MORE
NEXT RECORD
PRINT N,TIMER(1)<5 ! =>  40000 1
! A record that the body locks by EXTRACT and doesn't change comes next.
SELECT NO$ FROM 1,KNO=0 BEGIN ""
PRINT NO$,; IF NO$="1" THEN EXTRACT (1)X$; PRINT "(",X$,")",
NEXT RECORD
PRINT ! => 1(2)2349
! A list in memory may grow after the position of its loop.
OPEN (2)"*memory*"; FOR I=0 TO 2; WRITE (2)I; NEXT I; READ (2,IND=0)N
SELECT N FROM 2
PRINT N,; WRITE (2)N+10
NEXT RECORD
PRINT ! =>  1 2

! In an INDEXED file, the body replaces the loop's record, whatever a condition or IND= has read.
INDEXED "sold",0,20; OPEN (3)"sold"; FOR I=0 TO 4; WRITE (3,IND=I)I; NEXT I; CLOSE (3); OPEN (3)"sold"
SELECT N FROM 3 WHERE FNLOOK
WRITE (3)N+100; WRITE (3,IND=1)0
NEXT RECORD
READ (3,IND=0)A,; READ (3)B; READ (3)C; READ (3)D; READ (3)E; PRINT A,B,C,D,E ! =>  100 0 102 103 104
! After the last record, WRITE adds one.
SELECT N FROM 3 WHERE N<104
NEXT RECORD
WRITE (3)105; READ (3,IND=4)A; READ (3)B; PRINT A,B ! =>  104 105
! The loop doesn't meet the records that its body adds.
READ (3,IND=2)A; I=5
SELECT N FROM 3
PRINT N,; I++; WRITE (3,IND=I)N+100; IF N>400 THEN BREAK
NEXT RECORD
PRINT FIN(3,"NUMREC") ! =>  103 104 1059
! But it meets those that another channel has added, also if the body changes them.
OPEN (5)"sold"; READ (3,IND=7)A; WRITE (5,IND=9)109; WRITE (5,IND=10)110
SELECT N FROM 3
PRINT N,; IF N=205 THEN WRITE (3,IND=10)210
NEXT RECORD
PRINT ""; CLOSE (5) ! =>  205 109 210
! In a file with a limit, all records exist from the beginning.
INDEXED "places",5,20; OPEN (5)"places"
SELECT N FROM 5
PRINT N,; IF I THEN I=0; WRITE (5,IND=3)7
NEXT RECORD
PRINT ""; CLOSE (5) ! =>  0 0 0 7 0

! The body locks its record. Then another loop runs, or a transaction is rolled back: the record doesn't come again.
FOR F=2 TO 4; FOR I=0 TO 1
OPEN (5)F$[F]; N=0; SELECT NO$,S$ FROM 5,KNO=1 BEGIN ""
TRANSACTION BEGIN; EXTRACT (5,KEY=NO$,KNO=0)X$
IF I THEN WRITE (5)NO$,"later" ELSE SELECT X$ FROM 5,KNO=0 BEGIN ""; NEXT RECORD
TRANSACTION RESTORE; N++; IF N>9 THEN BREAK
NEXT RECORD
PRINT N,; CLOSE (5)
NEXT I; NEXT F
PRINT ! =>  4 4 4 4 4 4

! FOR loops that GOTO has left don't slow down a SELECT either, even inside a SELECT loop that was left.
N=0; X=TIMER(0)
SELECT NO$ FROM 1,KNO=0 BEGIN ""
GOTO SEARCH
NEXT RECORD
SEARCH: N++; FOR I=1 TO 9
IF I=2 THEN GOTO FOUND
NEXT I
FOUND: SELECT NO$ FROM 4,KNO=0 BEGIN "" END "0001"
NEXT RECORD
IF N<300000 THEN GOTO SEARCH
PRINT N,TIMER(1)<12 ! =>  300000 1
END
SHOW: SELECT NO$,S$ FROM 1,KNO=0 BEGIN ""
PRINT NO$,S$," ",
NEXT RECORD
PRINT; RETURN
DEF FNFIRST(LAST$)
SELECT X$ FROM 4,KNO=0 BEGIN "" END LAST$
NEXT RECORD
RETURN X$=LAST$
END_DEF
DEF FNOTHER
READ (1,KEY="1",KNO=1,DOM=*NEXT)X$
RETURN 1
END_DEF
DEF FNLOOK
READ (3,IND=3)X; RETURN 1
END_DEF
