! Keys of columns whose values databases store in another form, such as floating-point numbers.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED

! Single-precision fractions: no row comes twice, and a key finds its row.
WRITE RECORD (9)"create table art(id integer primary key, price float)"
IF POS("ado"=D$) THEN WRITE RECORD (9)"alter table art alter price type real"
OPEN (1)D$+"art;KEY=id;KEY=price"
FOR I=1 TO 20; WRITE (1)I,I+.1; NEXT I; WRITE (1)21,1234567.5
N=0; T=0
SELECT I,P FROM 1,KNO=1 BEGIN ""
N=N+1; T=T+P
NEXT RECORD
PRINT N,T,
K$=KEL(1,KNO=1); READ (1,KEY=K$)I,P; PRINT I,P,; N=0
BACK: K$=KEP(1,KNO=1,END=FRONT); N=N+1; IF N<30 THEN GOTO BACK
FRONT: READ (1,KEY=K$)I; PRINT N,I               ! =>  21 1234779.5 21 1234567.5 20 1

! An empty string in a key, in NOT NULL columns and in others
WRITE RECORD (9)"create table shop(a varchar(3) not null default '', b varchar(3) not null default '', n integer, primary key(a,b))"
WRITE RECORD (9)"insert into shop values('','2',1),('x','',2),('x','y',3)"
WRITE RECORD (9)"create table loose(a varchar(3), n integer)"; WRITE RECORD (9)"insert into loose values('',1)"
OPEN (2)D$+"shop;KEY=a,b"
K$=KEF(2); READ (2,KEY=K$)A$,B$,N; PRINT N,; READ (2,KEY="x")A$,B$,N; PRINT N,; REMOVE (2,KEY=K$)
EXTRACT (2,KEY="x")A$,B$,N; WRITE (2)A$,B$,N+5; READ (2,KEY="x":"")A$,B$,N; PRINT N,KEF(2)  ! =>  1 2 7x
OPEN (3)D$+"loose;KEY=a"; READ (3,KEY="")A$,N; PRINT N,; WRITE (3)A$,7; READ (3,KEY="")A$,N; PRINT N,
WRITE RECORD (9)"insert into loose values(null,3)"; REMOVE (3,KEY=""); R=NUM(FIN(3,"NUMREC")); IF POS("ado"=D$) THEN R=1  ! which can't tell them apart
PRINT R,
OPEN (4)D$+"shop;KEY=a,b;NONULLS=Y"; WRITE (4)"N","1",9; READ (4,KEY="N":"1")A$,B$,N; PRINT N,
K$=KEF(4); READ (4,KEY=K$)A$,B$,N; PRINT A$,N  ! =>  1 7 1 9N 9

! Timestamps, and invalid dates
WRITE RECORD (9)"create table log(at timestamp(6) primary key, day date)"
WRITE RECORD (9)"insert into log values('2024-02-10 08:15:00.25','2024-02-10'),('2024-02-29 12:00:00.123456','2024-02-29'),('2024-03-01 00:00:00','2024-03-01')"
OPEN (5)D$+"log;KEY=at;KEY=day"; N=0
K$=KEF(5)
MOMENTS: READ (5,KEY=K$)A$,B$; PRINT MID(B$,6,2),MID(B$,9,2)," ",; K$=KEN(5,KEY=K$,END=MONTH); GOTO MOMENTS
MONTH: SELECT A$,B$ FROM 5,KNO=1 BEGIN "2024-02" END "2024-02-31"
PRINT MID(B$,9,2),
NEXT RECORD
SELECT A$,B$ FROM 5,KNO=0 BEGIN "2024-02-11" END "2024-02-29"
PRINT MID(B$,9,2),
NEXT RECORD
PRINT                                            ! => 0210 0229 0301 102929
READ (5,KEY=K$)A$,B$; WRITE (5)A$,"31.01.2020"; PRINT ERR,; READ (5,KEY="1999-01-01 00:00:00",DOM=*NEXT)A$
WRITE (5)"2024-04-01 00:00:00","2023-02-30"; PRINT ERR  ! =>  26 26

! The maximum length of a key, and the message about it
WRITE RECORD (9)"create table mail(email varchar(200) primary key, n integer)"
OPEN (6)D$+"mail;KEY=email"; PRINT ERR,POS("email takes 200"=MSG(-1))>0,POS("REC="=MSG(-1))>0  ! =>  80 1 1
OPEN (6)D$+"mail;KEY=email;REC=email:80,n"; WRITE (6)"a@b.de",1; PRINT KEF(6)  ! => a@b.de

! A NULL number is blank in a key, so that each row has its own key: in lists forwards and backwards, and for changes.
WRITE RECORD (9)"create table store(nr varchar(2) primary key, shelf integer)"; OPEN (7)D$+"store;KEY=nr;KEY=shelf,nr"
WRITE (7)"A",""; WRITE (7)"B",0; WRITE (7)"C",5; K$=KEF(7,KNO=1)
SHELF: READ (7,KEY=K$,KNO=1)A$; PRINT A$,; K$=KEN(7,KEY=K$,KNO=1,END=EMPTY); GOTO SHELF
EMPTY: PRINT                                     ! => ABC
WRITE RECORD (9)"create table s(id integer primary key, k integer)"; OPEN (8)D$+"s;KEY=k"
WRITE RECORD (9)"insert into s values(1,null),(2,0),(3,4)"; K$=KEL(8)
UP: READ (8,KEY=K$)I; PRINT I,; K$=KEP(8,KEY=K$,END=TOP); GOTO UP
TOP: READ (8,KEY="0")I; PRINT I,; READ (8,KEY="")I; EXTRACT (8,KEY=KEC(8))I; PRINT I,; REMOVE (8,KEY=KEC(8)); PRINT NUM(KEF(8))  ! =>  3 2 1 2 1 0
REMOVE (8,KEY="0"); WRITE RECORD (9)"insert into s values(5,null)"; READ (77)X$; REMOVE (8,KEY="0"); PRINT ERR,FIN(8,"NUMREC")  ! =>  112
