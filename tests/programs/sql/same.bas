! One program has the same result with a keyed file and with a table of every database, through each prefix.
! databases: file sqlite postgresql mariadb mysql ado db2 oci
SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES")
IF D$="" THEN KEYED "cust",[1:1:6],[2:1:10]+[1:1:6],0,-200 ELSE GOSUB TABLE
SETERR *PROCEED
CUST: IOLIST ID$,NAME$,CREDIT
OPEN (1,IOL=CUST)"cust"; OPEN (2)"cust"

WRITE (1)"C3","Smith",7.5; WRITE (1)"A1","Jones",12.25; WRITE (1)"B2","Smith",0; WRITE (1)"D4","adam's",-3
READ (1,KEY="B2")I$,N$,C; PRINT I$,N$,C          ! => B2Smith 0
READ (1)I$,N$,C; PRINT I$,C                      ! => C3 7.5
READ (1,KEY="BB",DOM=GAP)I$
GAP: PRINT KEY(1),; READ (1)I$; PRINT I$         ! => C3C3
READ (1,KEY="D4")I$; READ (1,END=OVER)I$
OVER: PRINT KEF(1),KEL(1)                        ! => A1D4

! The second key, which two records share except for the first key after it
READ (1,KNO=1,KEY="Smith":"B2")I$; READ (1)I$; PRINT I$  ! => C3
SELECT I$,N$,C FROM 2,KNO=1 BEGIN "Jones" END "Smith"
PRINT I$,C," ",
NEXT RECORD
PRINT                                            ! => A1 12.25 B2 0 C3 7.5
SELECT I$ FROM 2,KNO=0 BEGIN "B" END $FF$
PRINT I$,
NEXT RECORD
PRINT                                            ! => B2C3D4

! Existing and missing records
WRITE (1,DOM=KNOWN)"A1","new",1
KNOWN: ID$="A1"; NAME$="new"; CREDIT=1; INSERT (1,DOM=KNOWN2); PRINT "inserted",
KNOWN2: ID$="X9"; UPDATE (1,DOM=UNKNOWN); PRINT "updated",
UNKNOWN: ID$="C3"; NAME$="Schmidt"; CREDIT=7.5; UPDATE (1); READ (2,KEY="C3",KNO=0)I$,N$,C; PRINT N$,C,KEL(2)  ! => Schmidt 7.5D4
REMOVE (1,KEY="X9",DOM=GONE)
GONE: READ (1,KEY="A1",KNO=0)I$,N$; PRINT N$; WRITE (1)"A1","Miller",1; REMOVE (1,KEY="D4")
READ (1,KEY="A1")I$,N$,C; PRINT N$,C,KEL(1)      ! => Jones
! => Miller 1C3
WRITE (1)I$,N$,C; PRINT "as it was"              ! => as it was

! Two channels lock the same record.
EXTRACT (1,KEY="B2")I$,N$,C; EXTRACT (2,KEY="C3")I$,N$,C; EXTRACT (2,KEY="B2",BUSY=TAKEN)I$
TAKEN: PRINT "taken"                             ! => taken
WRITE (1)"B2","Smith",C+1; EXTRACT (2,KEY="B2")I$,N$,C; PRINT C  ! =>  8.5
READ (2,KEY="A1")I$

! A leading space makes another key.
WRITE (1)" E1","Ann",1; READ (1,KEY=" E1")I$,N$,C; WRITE (1)"E1",N$,2; READ (1,KEY=" E1")I$,N$,C; PRINT C  ! =>  1
END

! The file name leads to the table, as in a company's settings.
TABLE:
OPEN (9)D$+";"; WRITE RECORD (9)"create table cust(id varchar(6) primary key, name varchar(10), credit decimal(10,2))"
KEYED "names",20,0,-300; OPEN (8)"names"
WRITE (8,KEY="cust")D$+"cust","KEY=id;KEY=name,id"; CLOSE (8); PREFIX FILE "names"
RETURN
