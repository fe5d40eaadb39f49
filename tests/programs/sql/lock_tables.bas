! LOCKTABLES= locks a table for all other software.
! databases: mysql
SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES")
OPEN (9)D$+";"; SETERR *PROCEED; WRITE RECORD (9)"create table cust(id varchar(6) primary key)"; WRITE RECORD (9)"insert into cust values('A1')"
OPEN (1)D$+"cust;KEY=id;LOCKTABLES=Y"; OPEN (2)D$+"cust;KEY=id;LOCKTABLES=Y;UNIQUE"; OPEN (8)"[odb]test;;"
LOCK (1); LOCK (2,BUSY=TAKEN)
TAKEN: PRINT "taken"                             ! => taken
WRITE RECORD (8,BUSY=KEPT)"insert into cust values('B2')"
KEPT: WRITE (1)"C3"; UNLOCK (1); WRITE RECORD (8)"insert into cust values('D4')"
LOCK (2); SELECT I$ FROM 2
PRINT I$,
NEXT RECORD
PRINT                                            ! => A1C3D4
! RNO( works as with files: it returns the number of the next record, or of the one with KEY=.
UNLOCK (2); READ (1,KEY="A1")I$; PRINT RNO(1),RNO(1,KEY="D4"),RNO(1)  ! =>  2 3 2

! A table that another program was changing can be locked afterwards, and stays locked during the program's transaction.
WRITE RECORD (8)"start transaction"; WRITE RECORD (8)"delete from cust where id='D4'"; LOCK (1,BUSY=CHANGED)
CHANGED: WRITE RECORD (8)"commit"; LOCK (1); READ (1,KEY="C3")I$; WRITE (1)I$; TRANSACTION BEGIN; WRITE (1)"E5"; UNLOCK (1)
WRITE RECORD (8,BUSY=STILL)"insert into cust values('F6')"
STILL: TRANSACTION RESTORE; WRITE RECORD (8)"insert into cust values('G7')"; PRINT KEL(1)  ! => G7
TRANSACTION BEGIN; WRITE (1)"H8"; LOCK (1); PRINT ERR; TRANSACTION RESTORE; PRINT KEL(1)    ! =>  15
! => G7
