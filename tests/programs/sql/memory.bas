! OPEN LOAD caches the rows that are read: changes by other programs are invisible, but this program's own are visible.
! databases: mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table cust(id varchar(6) primary key, name varchar(10))"; WRITE RECORD (9)"insert into cust values('A1','Ann'),('B2','Bob')"
OPEN LOAD (1)D$+"cust;KEY=id"; OPEN (2)D$+"cust;KEY=id"
READ (1,KEY="A1")I$,N$; PRINT N$                 ! => Ann
SHELL WAIT "$VLT_BUILD/vltwin change"
READ (1,KEY="A1")I$,N$; PRINT N$,; READ (2,KEY="A1")I$,N$; PRINT N$  ! => AnnAnna
WRITE (2)"B2","Bert"; READ (1,KEY="A1")I$,N$; PRINT N$  ! => Anna
