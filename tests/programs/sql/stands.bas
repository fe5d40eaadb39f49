! The position of a channel and its current record are the same in a file and in a table.
! databases: file sqlite postgresql mariadb mysql ado db2 oci
SET_PARAM 'WT'=0,'KF'=1
D$=ENV("TEST_TABLES")
IF D$="" THEN KEYED "art",[1:1:2],[2:1:8]+[1:1:2],[2:1:8:"D"],0,-200; KEYED "bal",6,0,-50 ELSE GOSUB TABLES
SETERR *PROCEED
ART: IOLIST ID$,NAME$,QTY
OPEN (1,IOL=ART)"art"; OPEN (2)"art"; OPEN (3)"bal"
FOR I=1 TO 6; WRITE (1)MID("A1A2B2C3D4E5",I*2-1,2),STRIP(MID("Norbert Miller  Adam    Zoe     Moll    Mandel  ",I*8-7,8)),I; NEXT I

! After a READ that finds nothing, there is no current record.
READ (1,KEY="A2")I$; READ (1,KEY="B7",DOM=*NEXT)I$
REMOVE (1,DOM=*NEXT); PRINT "removed",
K$=KEC(1,DOM=*NEXT); PRINT "current",
READ (1)I$; PRINT I$,; READ (1,KEY="A2")I$; PRINT I$  ! => C3A2
READ (1,KEY="B7",DOM=*NEXT)I$
READ (1,KNO=1)I$,N$; PRINT I$,N$                 ! => D4Moll
READ (1,KEY="A2",KNO=0)I$; FIND (1,KEY="B7",DOM=*NEXT)I$
PRINT KEC(1),; READ (1)I$; PRINT I$              ! => A2B2
EXTRACT (1,KEY="A2")I$; EXTRACT (1,KEY="B7",DOM=*NEXT)I$
REMOVE (1,DOM=*NEXT); PRINT "removed",
EXTRACT (2,KEY="A2")I$; PRINT I$; READ (2,KEY="E5")I$  ! => A2
WRITE (3,KEY="Miller")500; READ (3,KEY="Miller")M; READ (3,KEY="Nobody",DOM=*NEXT)M
WRITE (3)777; PRINT ERR,; READ (3,KEY="Miller")M; PRINT M  ! =>  13 500

! Functions that only return information don't change the position; REMOVE moves to its record.
READ (1,KEY="A1")I$; R=RNO(1,KEY="B7",DOM=*NEXT)
READ (1)I$; PRINT I$                             ! => A2
READ (1,KEY="A1")I$; REMOVE (1,KEY="B2"); READ (1)I$; PRINT I$,
REMOVE (1,DOM=*NEXT); REMOVE (1,DOM=*NEXT); PRINT "twice",
READ (1)I$; PRINT I$; WRITE (1)"B2","Adam",3; WRITE (1)"C3","Zoe",4  ! => C3D4
K$=KEF(1)
KEYS: PRINT K$,; K$=KEN(1,KEY=K$,END=ALL_KEYS); GOTO KEYS
ALL_KEYS: PRINT                                  ! => A1A2B2C3D4E5

! Ranges
SELECT I$ FROM 1 BEGIN "B" END "A"
PRINT I$,
NEXT RECORD
SELECT I$ FROM 1 BEGIN "B2" END "A9"
PRINT I$,
NEXT RECORD
SELECT I$,N$ FROM 1,KNO=2 BEGIN "M"
PRINT N$," ",
NEXT RECORD
PRINT                                            ! => Moll Miller Mandel Adam
SELECT I$,N$ FROM 1,KNO=2 BEGIN "" END "M"
PRINT N$," ",
NEXT RECORD
PRINT                                            ! => Zoe Norbert Moll Miller Mandel

! A locked record is also the next one, and the one that is written. A channel that waits for another record has no lock.
EXTRACT (1,KEY="A1")I$; EXTRACT (2,KEY="B2")I$; EXTRACT (1,KEY="B2",BUSY=*NEXT)I$; PRINT "free",
PRINT KEC(1),; READ (1)I$; EXTRACT (2,KEY="A1")I$; PRINT I$; READ (2,KEY="D4")I$  ! => A1A1
EXTRACT (2,KEY="B2")I$; READ (1,KEY="A2")I$; EXTRACT (1,BUSY=*NEXT)I$; PRINT "free",
READ (2,KEY="D4")I$; EXTRACT (1)I$; PRINT I$     ! => B2
EXTRACT (1,KEY="A1")I$,N$,Q; L$=KEL(1); READ (2,KEY="D4")I$; EXTRACT (2,KEY="A1",BUSY=*NEXT)I$; PRINT "free",
READ (1)I$; PRINT I$                             ! => A1
EXTRACT (1,KEY="A1")I$,N$,Q; WRITE LOCK (1)I$,N$,Q+1
EXTRACT (2,KEY="A1",BUSY=*NEXT)I$; PRINT "free",
WRITE (1)I$,N$,Q+2; EXTRACT (2,KEY="A1")I$,N$,Q; PRINT Q; READ (2,KEY="D4")I$  ! =>  3

! Two channels of one program: the last write counts.
READ (1,KEY="C3")I$,N$,Q; WRITE (2)I$,N$,Q+5; WRITE (1)I$,N$,Q; READ (2,KEY="C3")I$,N$,Q; PRINT Q  ! =>  4
READ (1,KEY="C3")I$,N$,Q; TRANSACTION BEGIN; WRITE (1)I$,N$,9; TRANSACTION RESTORE
WRITE (1)I$,N$,9; READ (2,KEY="C3")I$,N$,Q; PRINT Q  ! =>  9

! The record that was read has been removed: WRITE creates it again, UPDATE reports it.
READ (1,KEY="E5",KNO=0)ID$,NAME$,QTY; REMOVE (2,KEY="E5"); WRITE (1)ID$,NAME$,QTY; I$=""; READ (2,KEY="E5")I$; PRINT I$,
REMOVE (2,KEY="E5"); UPDATE (1,DOM=*NEXT); PRINT "updated",
READ (2,KEY="E5",DOM=*NEXT)I$; PRINT "there",
PRINT                                            ! => E5

! A record that was locked before a transaction is part of it.
EXTRACT (1,KEY="C3")I$,N$,Q; TRANSACTION BEGIN; WRITE (1)I$,N$,Q-3; TRANSACTION RESTORE
READ (1,KEY="C3")I$,N$,Q; PRINT Q,
EXTRACT (1,KEY="C3")I$,N$,Q; TRANSACTION BEGIN; WRITE (1)I$,N$,Q-3; TRANSACTION SAVE
TRANSACTION BEGIN; EXTRACT (1,KEY="A1")I$; TRANSACTION RESTORE
EXTRACT (2,KEY="A1")I$; PRINT I$,; READ (2,KEY="D4")I$
READ (1,KEY="C3")I$,N$,Q; PRINT Q                ! =>  9A1 6
END

TABLES:
OPEN (9)D$+";"; WRITE RECORD (9)"create table art(id varchar(2) primary key, name varchar(8), qty integer)"
WRITE RECORD (9)"create table bal(cust varchar(6) primary key, owes integer)"
KEYED "names",20,0,-300; OPEN (8)"names"
WRITE (8,KEY="art")D$+"art","KEY=id;KEY=name,id;KEY=name:D"
WRITE (8,KEY="bal")D$+"bal","KEYDATA=cust;REC=owes"; CLOSE (8); PREFIX FILE "names"
RETURN
