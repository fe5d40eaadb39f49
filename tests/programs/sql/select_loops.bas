! SELECT loops return each record once, whatever their bodies do: keyed files of both formats, a table and a partner's
! file must agree with a model in Python.
! databases: sqlite postgresql mariadb
! beside: mkdir public; exec "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public
COUNT=150; IF ENV("VLT_TEST_LONG")>"" THEN COUNT=20000
SHELL WAIT "python3 model.py "+STR(COUNT)+" 1"
SET_PARAM 'WT'=0; LOCK OFF; SETERR AGAIN; DIM N$[1:20],C[1:20]
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"
WRITE RECORD (9)"create table t(id varchar(2) primary key, price varchar(4))"
KEYED "old",[1:1:2],[2:1:4]+[1:1:2],0,-40; KEYED "new",[1:1:2],[2:1:4]+[1:1:2],0,-40,OPT="1"
OPEN (1,TIM=20)"[tcp]127.0.0.1;"+ENV("PORT"); CLOSE (1)
PROCESS SERVER "HQ" OPEN "[tcp]127.0.0.1;"+ENV("PORT"); KEYED "public/theirs",[1:1:2],[2:1:4]+[1:1:2],0,-40
FOR F=0 TO 3
FILE$=TBL(F,"old","new",D$+"t;KEY=id;KEY=price,id","[rpc:HQ]theirs"); OPEN (1)FILE$; OPEN (2)FILE$; OPEN (3)FILE$
OPEN (8)"steps"; OPEN (7)TBL(F,"right0","right1","right1","right0"); SAME=0
FOR CASE=1 TO COUNT
STEPS$=""; LOG$=""; T=0
WHILE 1; READ RECORD (8)A$; IF A$="#" THEN BREAK
STEPS$=STEPS$+MID(A$+"       ",1,8); WEND
ALL$=STEPS$; GOSUB FIRST
IF T THEN TRANSACTION SAVE
LOG$=LOG$+"= "; SELECT X$,P$ FROM 1,KNO=0 BEGIN ""
LOG$=LOG$+X$+P$+" "; REMOVE (1)
NEXT RECORD
READ RECORD (7)R$; IF R$+" "=LOG$ THEN SAME++ ELSE PRINT FILE$," case ",CASE,'LF',ALL$,'LF',LOG$," instead of",'LF',R$
NEXT CASE
CLOSE (1),(2),(3),(7),(8); PRINT SAME=COUNT
NEXT F
! =>  1
! =>  1
! =>  1
! =>  1
! A loop skips a record that its body has added, also if the body has locked it.
OPEN (1)D$+"t;KEY=id;KEY=price,id"; WRITE (1)"A1","1"
SELECT X$ FROM 1,KNO=0 BEGIN ""
PRINT X$; WRITE (1)"B1","2"; EXTRACT (1,KEY="B1",KNO=0)Y$
NEXT RECORD                          ! => A1
! It continues with a record that its body has found and then locked, also if the loop's own one was moved in between.
FOR F=0 TO 1
CLOSE (1); OPEN (1)TBL(F,"old","new"); WRITE (1)"A1","10"; WRITE (1)"B1","20"; WRITE (1)"C1","30"
SELECT X$ FROM 1,KNO=1 BEGIN ""
PRINT X$,
IF X$="A1" THEN {
FIND (1,KEY="B1",KNO=0)Y$; WRITE (1)"A1","40"; EXTRACT (1,KEY="B1",KNO=0)Y$
}
NEXT RECORD
PRINT ""                             ! => A1B1C1
NEXT F                               ! => A1B1C1
SETERR ONCE_MORE
! Condition and body begin at the loop's record, whatever the condition reads, also after an error in it. Otherwise REMOVE
! would delete another one.
FOR F=0 TO 3
CLOSE (1); OPEN (1)TBL(F,"old","new",D$+"t;KEY=id;KEY=price,id","[rpc:HQ]theirs")
WRITE (1)"A1","10"; WRITE (1)"B1","20"; WRITE (1)"C1","30"
SELECT X$ FROM 1,KNO=1 BEGIN "" WHERE FNLAST(KEC(1,KNO=0))
IF X$="B1" THEN REMOVE (1)
NEXT RECORD
SET_CHANNEL (1)PROGRAM "look"                               ! the same holds for trigger programs
N=0; SELECT X$ FROM 1,KNO=1 BEGIN ""
PRINT X$,; N++; IF N>9 THEN BREAK
SELECT Y$ FROM 1,KNO=1 BEGIN "" END "05"; NEXT RECORD       ! a loop without records changes nothing
NEXT RECORD
PRINT ""                             ! => A1C1
NEXT F                               ! => A1C1
! => A1C1
! => A1C1
! A loop returns to the record as it has read it. What its body has written since can still be changed back, also if it
! has written another record after that. What others have sold meanwhile stays sold.
WRITE RECORD (9)"create table jobs(id varchar(2) primary key, state varchar(6), qty integer, note varchar(8))"
CLOSE (1); OPEN (1)D$+"jobs;KEY=id;KEY=state,id"; WRITE (1)"A1","open",10,""
SELECT X$,Y$,Q FROM 1,KNO=1 BEGIN "open"
WRITE (1)X$,"closed",Q,""; WRITE (1)"B1","log",Q,""
NEXT RECORD
WRITE RECORD (9)"update jobs set qty=9"; WRITE (1)X$,"open",Q,"reopened"
READ (1,KEY="A1",KNO=0)X$,Y$,Q,N$; PRINT Y$,Q," ",N$                                       ! => open 9 reopened
END

! The first steps of a case add its initial records.
FIRST: GOSUB TAKE; IF O$="+" THEN WRITE (1)N$,P$; GOTO FIRST
LOOP: DEPTH++; C[DEPTH]=C; K=NUM(N$)
SELECT N$[DEPTH],P$ FROM C,KNO=K BEGIN "" WHERE FNLOOK(C[DEPTH])
LOG$=LOG$+N$[DEPTH]+P$+" "
WHILE STEPS$>""; GOSUB TAKE; IF O$="." THEN BREAK ELSE GOSUB DO
IF HELD THEN HELD=0; WHILE STEPS$>"" AND MID(STEPS$,1,1)<>"."; GOSUB TAKE; WEND
WEND
NEXT RECORD
LOG$=LOG$+") "; DEPTH--; RETURN
TAKE: O$=MID(STEPS$,1,1); C=NUM(MID(STEPS$,2,1)); N$=MID(STEPS$,3,2); P$=MID(STEPS$,5,4); STEPS$=MID(STEPS$,9); RETURN
! Reads in a condition don't change the loop, nor do those before a retry.
DEF FNLOOK(LOCAL C)
LAST=C; READ (C,KEY="A2",KNO=0,DOM=*NEXT)X$
CALLS++; IF MOD(CALLS,5)=0 THEN X=1/0
RETURN 1
END_DEF
DEF FNLAST(LOCAL K$)
READ (1,KEY="C1",KNO=0)Y$
TRIES++; IF MOD(TRIES,2) THEN X=1/0
RETURN K$=X$
END_DEF
ONCE_MORE: RETRY
AGAIN: IF F<3 AND MOD(CALLS,3) THEN READ (LAST,KEY=KEF(LAST,KNO=0),KNO=0)X$
RETRY
DO: IF O$="L" THEN GOSUB LOOP; RETURN
IF N$="**" THEN N$=N$[DEPTH]
SWITCH O$
CASE "W"; WRITE (C)N$,P$; BREAK
CASE "B"; FIND (3,KEY=N$,KNO=0,DOM=*BREAK)X$,P$; WRITE (C)N$,P$; BREAK
CASE "R"; REMOVE (C,KEY=N$,DOM=*PROCEED); BREAK
CASE "G"; READ (C,KEY=N$,KNO=0,DOM=*PROCEED)X$; BREAK
CASE "F"; FIND (C,KEY=N$,KNO=0,DOM=*PROCEED)X$; BREAK
CASE "J"; READ (C,KEY=P$:N$,KNO=1,DOM=*PROCEED)X$; BREAK
CASE "E"; EXTRACT (C,KEY=N$,KNO=0,DOM=*BREAK)X$; HELD=(C=C[DEPTH] AND MOD(NUM(P$),3)=0)
IF HELD=0 THEN WRITE (C)N$,P$
BREAK
CASE "K"; X$=KEL(C,KNO=0,ERR=*PROCEED); BREAK
CASE "T"; TRANSACTION BEGIN; T=1; BREAK
CASE "S"; TRANSACTION SAVE; T=0; BREAK
CASE "U"; TRANSACTION RESTORE; T=0
END_SWITCH
RETURN
