! Random operations have the same result in a keyed file and in a table, with two channels each, transactions and locked
! records.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); X=1; SET_PARAM 'WT'=0,'KF'=1; LOCK OFF
OPEN (9)D$+";"; WRITE RECORD (9)"create table t(id varchar(2) primary key, name varchar(2), n integer)"
KEYED "t",[1:1:2],[2:1:2]+[1:1:2],0,-40
OPEN (1)"t"; OPEN (2)"t"; OPEN (3)D$+"t;KEY=id;KEY=name,id"; OPEN (4)D$+"t;KEY=id;KEY=name,id"
DIM K$[1:4],R$[1:2],V$[1:4],N[1:4]; HELD$=""; HOLDER=0; T=0; LAST=0; LOG$=""
FOR I=1 TO 1500
GOSUB RANDOM; OP=MOD(R,14); GOSUB RANDOM; W=MOD(R,2)+1; GOSUB RANDOM; K$="K"+STR(MOD(R,9)+1); GOSUB RANDOM; M$=CHR(65+MOD(R,3)); Q=MOD(R,50)
IF K$=HELD$ AND W<>HOLDER THEN OP=13
IF OP=11 THEN GOSUB TURN; GOTO CHECKED
FOR F=0 TO 1; C=W+F*2; GOSUB DO; R$[F+1]=A$; NEXT F
LOG$=LOG$+STR(OP)+"/"+STR(W)+K$+M$+STR(Q)+"="+R$[1]+" "
IF R$[1]=R$[2] OR R$[1]="e0" THEN GOTO CHECKED
PRINT "file ",R$[1]," table ",R$[2]," behind"; PRINT LOG$(MAX(1,LEN(LOG$)-900)); PRINT KEN(W+2); QUIT
CHECKED: NEXT I
IF T THEN TRANSACTION SAVE
R$[1]=""; R$[2]=""
FOR F=0 TO 1
SELECT A$,B$,N FROM 1+F*2,KNO=1 BEGIN ""
R$[F+1]=R$[F+1]+A$+B$+STR(N)+" "
NEXT RECORD
NEXT F
IF R$[1]=R$[2] THEN PRINT "same" ELSE PRINT R$[1]," but ",R$[2]  ! => same
QUIT
RANDOM: X=MOD(X*7621+1,32768); R=INT(X/7); RETURN
TURN: IF T=0 THEN TRANSACTION BEGIN; T=1; LOG$=LOG$+"BEGIN "; RETURN
T=0; HELD$=""; HOLDER=0; LOG$=LOG$+"END"+STR(MOD(Q,2))+" "
IF MOD(Q,2) THEN TRANSACTION SAVE; RETURN
TRANSACTION RESTORE
FOR C=1 TO 4; WRITE (C)"K0","Z",0; K$[C]="K0"; V$[C]="Z"; N[C]=0; NEXT C
RETURN
DO: A$="e"; SETERR FAILED
ON OP GOTO KEYED,KEYED,NEXT_ID,NEXT_NAME,PUT,PUT,DROP,DROP_HAND,HOLD,BACK,CURRENT,DONE,NEXT_ID,LOOK
KEYED: READ (C,KEY=K$,KNO=0)K$[C],V$[C],N[C]; GOTO SHOW
NEXT_ID: READ (C,KNO=0)K$[C],V$[C],N[C]; GOTO SHOW
NEXT_NAME: READ (C,KEY=K$,KNO=0)J$; READ (C,KNO=1)K$[C],V$[C],N[C]; GOTO SHOW
PUT: J$=K$; GOSUB SEEN; WRITE (C)K$,M$,Q; K$[C]=K$; V$[C]=M$; N[C]=Q; A$="w"; GOTO DONE
DROP: REMOVE (C,KEY=K$); A$="r"; GOTO DONE
DROP_HAND: REMOVE (C); A$="rc"; GOTO DONE
HOLD: IF T THEN GOTO DONE
EXTRACT (C,KEY=K$,KNO=0)K$[C],V$[C],N[C]; HELD$=K$; HOLDER=W; GOTO SHOW
BACK: IF K$[C]="" OR K$[C]=HELD$ AND W<>HOLDER THEN GOTO DONE
J$=K$[C]; GOSUB SEEN; WRITE (C)K$[C],V$[C],N[C]+1; N[C]=N[C]+1; A$="wb"; GOTO DONE
CURRENT: A$="kec"+KEC(C,KNO=0); GOTO DONE
LOOK: FIND (C,KEY=K$,KNO=0)J$; A$="f"+J$; GOTO DONE
SHOW: A$=K$[C]+V$[C]+STR(N[C])
DONE: SETERR 0; IF OP<>8 AND OP<>10 AND HOLDER=W AND F=1 THEN HELD$=""; HOLDER=0
RETURN
! A table leaves alone what stays as this channel was shown it: it looks again when the other one has written.
SEEN: IF LAST<>W THEN READ (C,KEY=J$,KNO=0,DOM=*NEXT)J$
IF F=1 THEN LAST=W
RETURN
FAILED: SETERR 0; E=ERR; IF E=13 THEN E=11
A$="e"+STR(E); IF OP<>8 AND HOLDER=W AND F=1 AND OP<>10 THEN HELD$=""; HOLDER=0
RETURN
