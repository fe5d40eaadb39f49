! With NULL values and descending keys, a table has the same order as a keyed file, in ranges and row by row.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; WRITE RECORD (9)"create table t(id varchar(3) primary key, a varchar(1), b varchar(1))"
KEYED "t",[1:1:3],[2:1:1]+[3:1:1]+[1:1:3],[2:1:1:"D"]+[3:1:1]+[1:1:3],0,-60
OPEN (1)"t"; OPEN (2)D$+"t;KEY=id;KEY=a,b,id;KEY=a:D,b,id"
X=7; DIM T$[1:2]; DEF FNX$(S$)=MID(S$,MOD(INT(X/7),LEN(S$))+1,1)
FOR I=101 TO 140
X=MOD(X*31+11,1009); A$=STRIP(FNX$(" ABC"),3); X=MOD(X*31+11,1009); B$=STRIP(FNX$(" ABC"),3)
WRITE (1)STR(I),A$,B$; WRITE (2)STR(I),A$,B$
NEXT I

FOR K=1 TO 2
FOR R=1 TO 30
F$=""; L$=""; FOR I=1 TO 2; X=MOD(X*31+11,1009); F$=F$+FNX$("ABC"); X=MOD(X*31+11,1009); L$=L$+FNX$("ABC"); NEXT I
F$=MID(F$,1,MOD(R,3)); L$=MID(L$,1,MOD(R,2)+1)
FOR C=1 TO 2
T$[C]=""
SELECT I$ FROM C,KNO=K BEGIN F$ END L$
T$[C]=T$[C]+I$
NEXT RECORD
NEXT C
IF T$[1]<>T$[2] THEN PRINT "from ",F$," to ",L$,": ",T$[1]," but ",T$[2]
NEXT R
FOR C=1 TO 2
P$=KEL(C,KNO=K); READ (C,KEY=P$,KNO=K)T$[C]
BACK: P$=KEP(C,KNO=K,END=FIRST); READ (C,KEY=P$,KNO=K)I$; T$[C]=T$[C]+I$; GOTO BACK
FIRST: READ (C,END=LAST)I$; T$[C]=T$[C]+I$; GOTO FIRST
LAST: NEXT C
PRINT LEN(T$[1]),T$[1]=T$[2]
NEXT K
! =>  237 1
! =>  237 1

! Ranges whose first or last key has a blank part
FOR K=1 TO 2
FOR P=1 TO 7
P$=MID(" A BA AB B A A ABA C CC B AC",(P-1)*4+1,4)
FOR C=1 TO 2
T$[C]=""
SELECT I$ FROM C,KNO=K BEGIN STRIP(P$(1,1)):STRIP(P$(2,1)) END STRIP(P$(3,1)):STRIP(P$(4,1))
T$[C]=T$[C]+I$
NEXT RECORD
NEXT C
IF T$[1]<>T$[2] THEN PRINT "from ",P$(1,2)," to ",P$(3,2),": ",T$[1]," but ",T$[2]
N=N+LEN(T$[1])
NEXT P
NEXT K
PRINT N>0                                        ! =>  1
