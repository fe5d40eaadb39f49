! MariaDB tables without transactions: TRANSACTION RESTORE reports what it can't roll back, and rolls back all others.
! databases: mariadb mysql
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED
WRITE RECORD (9)"create table old(k varchar(3) primary key, q integer) engine=myisam"; OPEN (1)D$+"old;KEY=k"; WRITE (1)"A",1
WRITE RECORD (9)"create table new(k varchar(3) primary key, q integer)"; OPEN (2)D$+"new;KEY=k"; WRITE (2)"A",1
TRANSACTION BEGIN; WRITE (1)"A",2; WRITE (2)"A",2; TRANSACTION RESTORE; PRINT ERR,POS("non-transactional"=MSG(-1))>0  ! =>  15 1
READ (1,KEY="A")K$,Q; READ (2,KEY="A")K$,R; PRINT Q,R  ! =>  2 1
READ (77)K$; TRANSACTION BEGIN; WRITE (2)"A",3; TRANSACTION RESTORE; PRINT ERR  ! =>  14
