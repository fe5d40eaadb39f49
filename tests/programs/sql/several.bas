! If several rows have the key of one record, none of them is changed.
! databases: sqlite postgresql mariadb mysql ado
SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED
WRITE RECORD (9)"create table stock(code varchar(4), store integer, qty integer)"
WRITE RECORD (9)"insert into stock values(null,1,1),(null,2,2),('',3,3),('A',4,4),('A',5,4),('B',6,5),('C',7,6)"
OPEN (1)D$+"stock;KEY=code"; OPEN (2)D$+"stock;KEY=code"
GOSUB CHANGE                                              ! => 15 15 15 15 15 15 done done : 6 21
PRINT POS("Several rows"=M$)                              ! =>  1

! In a transaction, the other changes stay.
WRITE RECORD (9)"insert into stock values('B',6,5)"; TRANSACTION BEGIN; WRITE (2)"D",8,7
GOSUB CHANGE                                              ! => 15 15 15 15 15 15 done done : 7 29
TRANSACTION SAVE; GOSUB NOTE; READ (2,KEY="D")C$,S,Q; PRINT Q  ! =>  7

! A table with unique keys
WRITE RECORD (9)"create table art(code varchar(4) primary key, qty integer)"; OPEN (3)D$+"art;KEY=code"; C$=""
FOR I=1 TO 30; WRITE (3)"A",I; NEXT I
GOSUB NOTE; READ (3,KEY="A")X$,Q; REMOVE (3,KEY="A"); GOSUB NOTE; PRINT C$,Q  ! => done done  30
END

CHANGE: C$=""; READ (77)X$
REMOVE (1,KEY=""); GOSUB NOTE; REMOVE (1,KEY="A"); M$=MSG(-1); GOSUB NOTE; REMOVE (1,KEY="A",DOM=GONE); GOSUB NOTE
READ (1,KEY="A")X$,S,Q; WRITE (1)X$,S,Q+1; GOSUB NOTE; CODE$="A"; QTY=9; UPDATE (1); GOSUB NOTE
EXTRACT (1,KEY="A")X$,S,Q; WRITE (1)X$,S,Q+2; GOSUB NOTE
READ (1,KEY="C")X$,S,Q; WRITE (1)X$,S,Q+1; GOSUB NOTE; REMOVE (1,KEY="B"); GOSUB NOTE
READ (9,KEY="select count(*),sum(qty) from stock")N,Q; PRINT C$,":",N,Q; RETURN
GONE: PRINT "It is there"; END

! A missing channel has another error number than the next error.
NOTE: IF ERR=14 THEN C$=C$+"done " ELSE C$=C$+STR(ERR)+" "
READ (77)X$; RETURN
