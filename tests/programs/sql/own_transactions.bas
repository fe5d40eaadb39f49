! Transactions that a program begins and ends by its own SQL statements.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; WRITE RECORD (9)"create table t(k varchar(4), q integer)"
OPEN (1)D$+"t;KEY=k"; WRITE (1)"A",1; WRITE (1)"B",1
FOR I=1 TO 2
WRITE RECORD (9)"begin"; READ (1,KEY="A")K$,Q; WRITE (1)K$,Q+1; WRITE (1)"C",1; REMOVE (1,KEY="B")
IF I=1 THEN WRITE RECORD (9)"rollback" ELSE WRITE RECORD (9)"commit"
READ (9,KEY="select sum(q),count(*) from t")S,N; PRINT S,N  ! =>  2 2
NEXT I
! =>  3 2
WRITE (1)"D",1; READ (1,KEY="D")K$,Q; WRITE (1)K$,5; READ (9,KEY="select sum(q) from t")S; PRINT S  ! =>  8

! Records that are locked in the transaction, or before it, are written in it.
WRITE (1)"B",1; EXTRACT (1,KEY="B")K$,Q; WRITE RECORD (9)"begin"; WRITE (1)K$,9
EXTRACT (1,KEY="A")K$,Q; WRITE (1)K$,Q+10; EXTRACT (1,KEY="A")K$,Q; WRITE (1)K$,Q+10
WRITE RECORD (9)"rollback"; READ (9,KEY="select sum(q) from t")S; PRINT S  ! =>  9
WRITE RECORD (9)"begin"; EXTRACT (1,KEY="A")K$,Q; WRITE (1)K$,Q+10; WRITE RECORD (9)"commit"
OPEN (2)D$+"t;KEY=k;UNIQUE"; EXTRACT (2,KEY="A")K$,Q; PRINT Q              ! =>  12

! A transaction that isn't ended is rolled back with the last channel, and later writes are saved.
CLOSE (2); WRITE RECORD (9)"begin"; WRITE (1)"X",1; CLOSE (9); CLOSE (1)
OPEN (1)D$+"t;KEY=k"; READ (1,KEY="X",DOM=*NEXT)K$; PRINT "still there"
WRITE (1)"Y",1; OPEN (2)D$+"t;KEY=k;UNIQUE"; READ (2,KEY="Y")K$; PRINT K$  ! => Y
