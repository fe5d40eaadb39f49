! Columns without a type contain both numbers and strings, and calculated numbers have more digits than they show.
! databases: sqlite
D$=ENV("TEST_TABLES"); SET_PARAM 'DP'=44,'TH'=46,'!D'; OPEN (9)D$+";"
WRITE RECORD (9)"create table parts(id primary key, price, name varchar)"
WRITE RECORD (9)"with recursive n(i) as (select 1 union all select i+1 from n where i<1000) insert into parts select i,i*0.1+0.2,'1.50' from n"
WRITE RECORD (9)"insert into parts values('0012','12.50','x'),('A1','1.250 m','x')"

! Each row comes once, in the order of its key.
OPEN (1)D$+"parts;KEY=id;KEY=price"
FOR K=0 TO 1
COUNT=0; WRONG=0; SELECT I$,P$,N$ FROM 1,KNO=K BEGIN ""
COUNT=COUNT+1; IF COUNT<=1000 THEN IF NUM(I$)<>COUNT THEN WRONG=WRONG+1
NEXT RECORD
PRINT COUNT,WRONG                                ! =>  1002 0
NEXT K                                           ! =>  1002 0
COUNT=0; SELECT I$ FROM 1,KNO=0 BEGIN "990" END "995"
COUNT=COUNT+1
NEXT RECORD
PRINT COUNT                                      ! =>  6

! A key finds numbers and strings; each keeps its type when it is written.
READ (1,KEY="7",KNO=0)I$,P,N$; PRINT I$,P," ",N$                      ! => 7 0,9 1.50
WRITE (1)I$,P+1,N$; WRITE (1)"8",2.5,"new"; WRITE (1)"0012","13,50","y"; WRITE (1)"2000",4.25,"z"
READ (1,KEY=KEC(1,KNO=1),KNO=1)I$,P; PRINT I$,P                       ! => 2000 4,25
READ (1,KEY="0012",KNO=0)I$,P; PRINT P                                ! =>  13,5
WRITE RECORD (9)"select id||typeof(id)||price||typeof(price) from parts where id in (7,8,2000,'0012')"
FOR I=1 TO 4; READ (9)R$; PRINT R$,";",; NEXT I; PRINT                ! => 7integer1.9real;8integer2.5real;2000integer4.25real;0012text13.50text;

! A calculated value has its own type.
READ (9,KEY="select sum(price)/2,max(name),printf('%.2f',1.5),coalesce(null,2.5),1e20 from parts where id=7;")A,A$,B$,B,C$
PRINT A," ",A$," ",B$,B," ",C$                   ! =>  0,95 1.50 1.50 2,5 100000000000000000000
WRITE RECORD (9)"create view totals as select name,sum(price) as total from parts group by name"
OPEN (2)D$+"totals;KEY=total"; SELECT N$,T FROM 2 BEGIN "" END "100"
PRINT N$,T,";",                                  ! => x 1,25;new 2,5;z 4,25;y 13,5;
NEXT RECORD
PRINT

! Other software can write amounts that are too long for a column: they stay as they are, but programs can't add any.
WRITE RECORD (9)"create table bills(nr integer primary key, total decimal(10,2), paid varchar(3))"
WRITE RECORD (9)"insert into bills values(1,123456789012.34,'no')"
OPEN (3)D$+"bills;KEY=nr"; READ (3,KEY="1")N,T$; PRINT T$             ! => 123456789012,34
WRITE (3)N,T$,"yes"; READ (9,KEY="select total,paid from bills")T$,P$; PRINT T$," ",P$  ! => 123456789012,34 yes
WRITE (3,ERR=NO_ROOM)N,123456789012.35,"yes"; PRINT "kept"
NO_ROOM: PRINT ERR                               ! =>  15
WRITE (3)2,-99999999.99,"no"; READ (3,KEY="2")N,T$; PRINT T$          ! => -99999999,99

! The same holds for amounts that SQL has calculated: as keys, they are found by the digits that they show, and read once.
WRITE RECORD (9)"create table art(id integer primary key, price decimal(10,2))"
WRITE RECORD (9)"with recursive n(i) as (select 1 union all select i+1 from n where i<100) insert into art select i,i*0.1+0.2 from n"
OPEN (4)D$+"art;KEY=id;KEY=price"; COUNT=0; SELECT N,P FROM 4,KNO=1 BEGIN ""
COUNT=COUNT+1
NEXT RECORD
READ (4,KEY="0,7",KNO=1)N,P; WRITE (4)N,P+1; READ (4,KEY="5",KNO=0)N,P; PRINT COUNT,N,P  ! =>  100 5 1,7

! An amount that STR( has put into a statement is a string with a comma, and keeps its value.
WRITE RECORD (9)"insert into art values(101,'"+STR(4.5)+"')"; READ (4,KEY="101",KNO=0)N,P; PRINT P  ! =>  4,5
READ (9,KEY="select price from art where id=101")P; PRINT P                             ! =>  4,5

! A copy of a table accepts the same records, also an empty one, whose dates have only the type "NUM" in the database.
WRITE RECORD (9)"create table orders(nr integer primary key, sold date, price decimal(10,2), at timestamp)"
FOR I=0 TO 1
WRITE RECORD (9)"create table old"+STR(I)+" as select * from orders"
OPEN (5)D$+"old"+STR(I)+";KEY=nr;KEY=sold"; WRITE (5)2,"2024-02-01",2.5,"2024-02-01 10:00:00"; CLOSE (5)
OPEN (5)D$+"old"+STR(I)+";KEY=nr;KEY=sold"; READ (5,KEY="2024-02-01",KNO=1); PRINT NR,SOLD$,PRICE," ",AT$  ! =>  22024-02-01 2,5 2024-02-01 10:00:00
WRITE (5,ERR=NO_DAY)3,"2024-02-30",1,""; PRINT "kept"
NO_DAY: PRINT ERR; CLOSE (5)                                                            ! =>  26
IF I=0 THEN WRITE RECORD (9)"delete from old0"; OPEN (5)D$+"old0;KEY=nr;DATEFMT=DD.MM.YYYY"; WRITE (5)7,"01.03.2024"; READ (5,KEY="7")N,S$; PRINT S$; CLOSE (5)  ! => 01.03.2024
WRITE RECORD (9)"insert into orders values("+STR(I+5)+",'2024-01-31',1.5,'2024-01-31 10:11:12')"
NEXT I                                           ! =>  22024-02-01 2,5 2024-02-01 10:00:00
!                                                ! =>  26

! If the default of a key column creates bytes, the new row gets these bytes as its key, not their hexadecimal digits.
WRITE RECORD (9)"create table tokens(id blob primary key default (randomblob(16)), name text)"; OPEN (6)D$+"tokens;KEY=id"
WRITE (6)"","nut"; READ (6,KEY=KEC(6))I$,N$; READ (9,KEY="select typeof(id)||length(id) from tokens")T$; PRINT LEN(I$),N$," ",T$  ! =>  16nut blob16

! Timestamps of web applications: a day or an hour finds all its rows, and each can be read, copied and changed.
WRITE RECORD (9)"create table visits(id integer primary key, at datetime, opens time)"; OPEN (7)D$+"visits;KEY=id;KEY=at;KEY=opens,id"
WRITE RECORD (9)"insert into visits values(1,'2024-01-30T23:15:00.000Z','08:00'),(2,'2024-01-31T08:15:00.000Z','08:30'),(3,'2024-01-31 09:15:00','08:30:00'),(4,'2024-02-01T00:00:00+01:00','09:00')"
FOR I=1 TO 5; B$=STRIP(MID("2024-01-31   2024-01      2024-01-31T0808:30        08           ",I*13-12,13),"B")
FOR J=0 TO 1; SELECT N FROM 7,KNO=1+(I>3) BEGIN B$ END B$+MID($FF$,1,J)
PRINT N,                                         ! =>  3 2; 3 2; 1 3 2; 1 3 2; 2; 2; 2 3; 2 3; 1 2 3; 1 2 3;
NEXT RECORD
PRINT ";",; NEXT J; NEXT I; PRINT
READ (7,KEY="2024-01-31T08:15:00.000Z",KNO=1)N,A$; WRITE (7)5,A$; READ (7,KEY="5",KNO=0)N,B$; PRINT A$=B$  ! =>  1
