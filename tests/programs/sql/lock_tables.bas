! LOCKTABLES= keeps all other software from a table.
! databases: mysql
SETERR *PROCEED; SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES")
OPEN (9)D$+";"; WRITE RECORD (9)"create table cust(id varchar(6) primary key)"; WRITE RECORD (9)"insert into cust values('A1')"
OPEN (1)D$+"cust;KEY=id;LOCKTABLES=Y"; OPEN (2)D$+"cust;KEY=id;LOCKTABLES=Y;UNIQUE"; OPEN (8)"[odb]test;;"
LOCK (1); LOCK (2,BUSY=TAKEN)
TAKEN: PRINT "taken"                             ! => taken
WRITE RECORD (8,BUSY=KEPT)"insert into cust values('B2')"
KEPT: WRITE (1)"C3"; UNLOCK (1); WRITE RECORD (8)"insert into cust values('D4')"
LOCK (2); SELECT I$ FROM 2
PRINT I$,
NEXT RECORD
PRINT                                            ! => A1C3D4
! RNO( counts as on files: the number of the next record, unless it has a key.
UNLOCK (2); READ (1,KEY="A1")I$; PRINT RNO(1),RNO(1,KEY="D4"),RNO(1)  ! =>  2 3 2
