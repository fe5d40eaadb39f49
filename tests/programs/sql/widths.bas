! Values that are too long for a column and invalid dates are refused, in every format.
! databases: sqlite postgresql mariadb mysql ado
SETERR *PROCEED
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; WRITE RECORD (9)"create table c(id varchar(6) primary key, name varchar(20), born date)"
OPEN (1)D$+"c;KEY=id"
WRITE (1)"C1","Schmidt & Sohn Maschinenbau GmbH"; PRINT ERR  ! =>  15
WRITE (1)"C1","Schmidt & Sohn"+DIM(20); WRITE (1)"CUST0001","Miller"; READ (1,KEY="C1")I$,N$; PRINT N$,FIN(1,"NUMREC")  ! => Schmidt & Sohn1
WRITE (1)I$,N$+" Maschinenbau"; READ (1,KEY="C1")I$,N$; PRINT N$  ! => Schmidt & Sohn
OPEN (2)D$+"c;KEY=id;KEY=born,id;DATEFMT=DD.MM.YYYY"; WRITE (2)"D1","","30.02.2026"; PRINT ERR  ! =>  26
OPEN (3)D$+"c;KEY=id;ORLANDATE"; WRITE (3)"D1","",CHR(63)+CHR(74)+"0230"; PRINT FIN(1,"NUMREC")  ! => 1
WRITE (2)"D1","","28.02.2026"; WRITE (2)"D2","","01.03.2026"
SELECT I$ FROM 2,KNO=1 BEGIN "01.02.2026" END "31.02.2026"
PRINT I$                                         ! => D1
NEXT RECORD
