! The sort order is the database's own, also between the first and the last key of a selection.
! databases: postgresql mariadb
SETERR *PROCEED; SET_PARAM 'WT'=0
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table cust(id integer primary key, name varchar(10))"
OPEN (1)"[odb]test;cust;KEY=id;KEY=name"
WRITE (1)1,"Zoe"; WRITE (1)2,"adam"; WRITE (1)3,"Bert"; WRITE (1)4,"carl"; WRITE (1)5; WRITE (1)6,"Smith"
WRITE (1)7,"Smith"; WRITE (1)8,"Smith"
SELECT I,A$ FROM 1,KNO=1 BEGIN "" END "M"
PRINT A$," ",
NEXT RECORD
PRINT                                            ! =>  adam Bert carl
READ (1,KNO=1,KEY="Smith")I; PRINT I,
WAIT 1.1; READ (1)I; PRINT I,; WAIT 1.1; READ (1)I; PRINT I,; READ (1)I; PRINT I  ! =>  6 7 8 1
PRINT KEP(1),KEP(1),KEP(1),KEP(1)                ! => SmithSmithSmithcarl
READ (1,KNO=0,RNO=3)I,A$; PRINT I,A$,RNO(1)      ! =>  3Bert 3

! A deadlock: two transactions need each other's rows. One of them gets an error, and is rolled back.
OPEN (2)"[odb]test;cust;KEY=id;UNIQUE"
EXTRACT (2,KEY="4")I$,A$
TRANSACTION BEGIN; WRITE (1)3,"Bertram"; WRITE (1)4,"Carla"; PRINT ERR; TRANSACTION RESTORE  ! =>  0
READ (1,KEY="3")I,A$; PRINT A$                   ! => Bert
OPEN (3)"[odb];x;CONNECT={Driver=Nope}"; PRINT ERR,POS("Nope"=MSG(-1))>0  ! =>  15 1
