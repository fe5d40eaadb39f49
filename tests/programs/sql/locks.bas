! Each channel has its own locks: one reports a record that another one has locked, as between two processes.
! databases: sqlite postgresql mariadb
SETERR *PROCEED; SET_PARAM 'WT'=0
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table cust(id varchar(6) primary key, n integer)"
OPEN (1)"[odb]test;cust;KEY=id"; OPEN (2)"[odb]test;cust;KEY=id"
WRITE (1)"A1",1; WRITE (1)"B2",2; WRITE (1)"C3",3

EXTRACT (1,KEY="A1")I$,N; PRINT N                ! =>  1
PRINT KEY(1),; READ (1)I$; PRINT I$              ! => A1A1
EXTRACT (1,KEY="A1")I$,N
READ (2,KEY="ZZ")I$; EXTRACT (2,KEY="A1")I$; PRINT ERR  ! =>  0
READ (2,KEY="ZZ")I$; WRITE (2)"A1",5; PRINT ERR  ! =>  0
EXTRACT (2,KEY="B2")I$,N; PRINT I$,N             ! => B2 2
WRITE (1)"A1",N+5; EXTRACT (2,KEY="A1")I$,N; PRINT N  ! =>  7
READ (1,KEY="ZZ")I$; REMOVE (1,KEY="A1"); PRINT ERR; WRITE (2)"A1",8  ! =>  0
REMOVE (1,KEY="A1"); READ (2,KEY="A1",DOM=*NEXT)I$; PRINT "still there"
PRINT ERR                                        ! =>  11

! In a transaction, a locked record doesn't prevent other changes from being saved.
EXTRACT (2,KEY="B2")I$; TRANSACTION BEGIN; WRITE (1,ERR=HELD)"B2",9; PRINT "not reached"
HELD: WRITE (1)"C3",9; TRANSACTION SAVE,ERR=LOST
READ (1,KEY="C3")I$,N; PRINT "saved",N           ! => saved 9
LOST: READ (2,KEY="B2")I$,N; PRINT N             ! =>  2

! Exclusive use of a table
OPEN (3)"[odb]test;cust;KEY=id;UNIQUE"
LOCK (1); PRINT ERR                              ! =>  0
CLOSE (2); CLOSE (3); LOCK (1); READ (1,KEY="ZZ")I$; PRINT ERR  ! =>  11
OPEN (2)"[odb]test;cust;KEY=id"; PRINT ERR       ! =>  0
UNLOCK (1); OPEN (2)"[odb]test;cust;KEY=id"; READ (2)I$; PRINT I$  ! => B2
ERASE "[odb]test;cust"; PRINT ERR                ! =>  0
