! A database table, used like a keyed file.
! databases: sqlite postgresql mariadb
SETERR *PROCEED
OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table cust(id varchar(6) primary key, name varchar(10), credit decimal(10,2))"
WRITE RECORD (9)"insert into cust values('A1','Ann',12.5),('B2','Bob',NULL)"

! READ by key, and then the next row
OPEN (1)"[odb]test;cust;KEY=id"; PRINT FIELD_LIST(1:*,"")  ! => IDŠNAMEŠCREDITŠ
READ (1,KEY="A1"); PRINT ID$,NAME$,CREDIT        ! => A1Ann 12.5
PRINT KEN(1)                                     ! => SELECT id,name,credit FROM cust WHERE id = 'A1'
READ (1)I$,N$; PRINT I$,N$                       ! => B2Bob
PRINT KEN(1)  ! => SELECT id,name,credit FROM cust WHERE id > 'A1' ORDER BY id LIMIT 8
READ (1)I$; PRINT ERR                            ! =>  2
PRINT KEF(1),KEL(1),KEP(1),KEC(1)                ! => A1B2A1A1
K$=KEY(1); L$=KEN(1); READ (1,KEY=K$)I$; PRINT I$,L$=KEN(1)  ! => B2 1

! WRITE adds or changes a row; values are never part of the SQL text.
WRITE (1)"C3","O'Neil",7
PRINT KEN(1)  ! => INSERT INTO cust ( id, name, credit ) VALUES ('C3','O''Neil',7)
WRITE (1,DOM=*PROCEED)"A1","new",0; PRINT ERR    ! =>  11
READ (1,KEY="A1")I$,N$; PRINT N$                 ! => Ann
WRITE (1)I$,N$; WRITE (1)I$,N$; READ (1,KEY="A1")I$,N$; PRINT N$,KEC(1)  ! => AnnA1
WRITE (1)"A1","new",0; READ (1,KEY="A1")I$,N$; PRINT N$  ! => new
FOR I=1 TO 3
T$=MID("'); DROP TABLE cust; --\\\\''""  ",(I-1)*6+1,10)
WRITE (1)"T"+STR(I),T$; READ (1,KEY="T"+STR(I))I$,N$; PRINT N$=STRIP(T$,1),
NEXT I
PRINT                                            ! =>  1 1 1
WRITE (1)"X1","a"+$00$+"b"; PRINT ERR            ! =>  26
WRITE (1)"X1","a","seven"; PRINT ERR             ! =>  26
REMOVE (1,KEY="ZZ"); PRINT ERR; READ (1,KEY="ZZ")I$; PRINT ERR  ! =>  11
! =>  11
READ (1,KEY="A1234567")I$; PRINT ERR             ! =>  46
REMOVE (1,KEY="T1"); REMOVE (1,KEY="T2"); REMOVE (1,KEY="T3"); PRINT KEL(1),RNO(1)  ! => C3 3
OPEN (2)"[odb]S;T;CONNECT=[x"; PRINT ERR; OPEN (2)"[odb]S;T;IND=N"; PRINT ERR  ! =>  10
! =>  10
OPEN (2)"[odb]test;nowhere;KEY=id"; PRINT ERR,POS("nowhere"=MSG(-1))>0  ! =>  12 1
OPEN (2)"[odb]test;cust"; READ (2,KEY="A1")I$; PRINT ERR  ! =>  13
CLOSE (2)

! Changes in a transaction are visible after it is saved, also if the channel was closed.
TRANSACTION BEGIN
OPEN (2)"[odb]test;cust;KEY=id"; WRITE (2)"D4","Dan",1; CLOSE (2)
TRANSACTION SAVE
READ (1,KEY="D4")I$,N$; PRINT N$                 ! => Dan
TRANSACTION BEGIN
WRITE (1)"D4","lost",1; REMOVE (1,KEY="A1")
TRANSACTION RESTORE
READ (1,KEY="D4")I$,N$; PRINT N$,; READ (1,KEY="A1")I$; PRINT I$  ! => DanA1

! A key with two segments; the same in a keyed file
WRITE RECORD (9)"create table two(a varchar(4), b varchar(4), primary key (a,b))"
KEYED "two",[1:1:4]+[2:1:4],0,20
FOR F=1 TO 2
IF F=1 THEN OPEN (3)"two" ELSE OPEN (3)"[odb]test;two;KEY=a,b"
WRITE (3)"A","1"; WRITE (3)"B","1"; WRITE (3)"AB","1"; WRITE (3)"C","1"; WRITE (3)"A","2"
SELECT A$,B$ FROM 3 BEGIN "A" END "A"
PRINT A$,B$," ",
NEXT RECORD
SELECT A$,B$ FROM 3 BEGIN "A":"2" END "B"
PRINT A$,B$," ",
NEXT RECORD
SELECT A$,B$ FROM 3 BEGIN "AB" END "B":"0"
PRINT A$,B$," ",
NEXT RECORD
READ (3,KEY="A",DOM=*NEXT)A$
READ (3)A$,B$; PRINT A$,B$; CLOSE (3)
NEXT F
! => A1 A2 A2 AB1 B1 AB1 A1
! => A1 A2 A2 AB1 B1 AB1 A1

! Duplicate keys, NULL values, and pages that end between them
WRITE RECORD (9)"create table many(id integer primary key, name varchar(10))"
OPEN (4)"[odb]test;many;KEY=id;KEY=name"
FOR I=1 TO 40; WRITE (4)I,MID("Smith     ",1,INT(I/20)*5); NEXT I
READ (4,KNO=1,KEY="Smith")I; S=0; N=0
PRINT I                                          ! =>  20
LOOP: READ (4,END=DONE)I; N=N+1; S=S+I; GOTO LOOP
DONE: PRINT N,S                                  ! =>  20 610
N=0; PRINT "[",KEF(4),"]"                        ! => []
ALL: READ (4,END=WHOLE)I; N=N+1; GOTO ALL
WHOLE: PRINT N,KEP(4,KNO=1)                      ! =>  39Smith
PURGE (4); PRINT KEF(4); PRINT ERR               ! =>  2
CLOSE (4); ERASE "[odb]test;many"; OPEN (4)"[odb]test;many;KEY=id"; PRINT ERR  ! =>  12

! A key that isn't part of the record, and records by their number
OPEN (5)"[odb]test;cust;KEYDATA=id;REC=name,credit"
WRITE (5,KEY="E5")"Eve",3; READ (5,KEY="E5")N$,C; PRINT N$,C,KEC(5)  ! => Eve 3E5
WRITE RECORD (9)"create table num(nr integer primary key, what varchar(5))"
OPEN (6)"[odb]test;num;IND=nr;REC=what"
FOR I=0 TO 2; WRITE (6,IND=I)"w"+STR(I); NEXT I
READ (6,IND=1)A$; PRINT A$,IND(6); READ (6,IND=7)A$; PRINT ERR  ! => w1 2
! =>  2

! A program for files works with a table without changes: the file name leads there.
WRITE RECORD (9)"create table customers(id varchar(6) primary key, name varchar(30), credit decimal(10,2))"
KEYED "names",20,0,-300; OPEN (7)"names"
WRITE (7,KEY="customers")"[odb]test;customers","KEYDATA=id;REC=name,credit"; CLOSE (7)
PREFIX FILE "names"
OPEN (7)"customers"
WRITE (7,KEY="C00017")"Mary Miller",1250.75
READ (7,KEY="C00018",DOM=UNKNOWN)NAME$,LIMIT
PRINT "not reached"
UNKNOWN: READ (7,KEY="C00017")NAME$,LIMIT; PRINT NAME$,LIMIT:"###,##0.00"  ! => Mary Miller  1,250.75
