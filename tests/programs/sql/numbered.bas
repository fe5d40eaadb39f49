! New rows that the database numbers (auto-increment), and columns that it calculates.
! databases: sqlite postgresql mariadb mysql ado
SETERR FAILED; D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; V$=""; READ (9,KEY="select version()",ERR=*NEXT)V$
POSTGRES=POS("PostgreSQL"=V$)>0; MARIA=POS("Maria"=V$)>0
NR$="integer primary key autoincrement"; IF MARIA THEN NR$="integer primary key auto_increment"
IF POSTGRES THEN NR$="serial primary key"
WRITE RECORD (9)"create table orders(id "+NR$+", customer varchar(20), total decimal(10,2))"

! Without a number, or with 0, a row gets the next one, and the channel knows it. A locked record stays locked.
OPEN (1)D$+"orders;KEY=id"; WRITE (1)"","Miller",10; PRINT NUM(KEC(1)),; WRITE (1)0,"Smith",20; PRINT NUM(KEC(1)),
ID=0; CUSTOMER$="Baker"; TOTAL=30; WRITE (1); PRINT NUM(KEC(1)),; EXTRACT (1,KEY="1"); ID=0; WRITE (1); PRINT NUM(KEC(1))  ! =>  1 2 3 4
TRANSACTION BEGIN; EXTRACT (1,KEY="2"); WRITE (1)"","Jones",5; PRINT NUM(KEC(1)),; TRANSACTION SAVE
READ (1,KEY="5"); TOTAL=6; WRITE (1); READ (1,KEY="1"); PRINT CUSTOMER$,TOTAL,FIN(1,"NUMREC")  ! =>  5Miller 105
CLOSE (1)

! A number in IND= is the program's own, also 0.
OPEN (1)D$+"orders;IND=id;REC=customer"; WRITE (1,IND=0)"zero"; WRITE (1,IND=1)"one"; READ (1,IND=0)A$; READ (1,IND=1)B$; PRINT A$,B$  ! => zeroone
CLOSE (1); OPEN (1)D$+"orders;KEYDATA=id;REC=customer"; WRITE (1,KEY="0")"none"; READ (1,KEY="0")A$; WRITE (1,KEY="")"new"; PRINT A$,NUM(KEC(1))  ! => none 6
CLOSE (1)

! If the database doesn't number the rows, 0 is a number like any other.
WRITE RECORD (9)"create table months(id integer primary key, name varchar(3))"; OPEN (1)D$+"months;KEY=id"
FOR I=0 TO 3; WRITE (1)I,MID("JanFebMarApr",I*3+1,3); NEXT I; READ (1,KEY="0")I,A$; PRINT A$,FIN(1,"NUMREC")  ! => Jan4
CLOSE (1)

! The number is next to another key, can't be set by programs, or is the only column.
IF POSTGRES THEN NR$="integer generated always as identity primary key"
WRITE RECORD (9)"create table parts(nr "+NR$+", code varchar(4) unique, price integer, gross integer generated always as (price*2) stored)"
OPEN (1)D$+"parts;KEY=code;KEY=nr;KEY=gross"; WRITE (1)0,"A",5,0; PRINT NUM(KEC(1,KNO=1)),NUM(KEC(1,KNO=2)),  ! =>  1 10 2
WRITE (1)0,"B",1,0; WRITE (1)0,"B",2,0; PRINT NUM(KEC(1,KNO=1))
READ (1,KEY="A",KNO=0)N,C$,P,G; WRITE (1)N,C$,P+1,G; WRITE (1)N,C$,P+1,G; READ (1,KEY="A")N,C$,P,G; PRINT N,C$,P,G  ! =>  1A 6 12
CLOSE (1); OPEN (1)D$+"parts;KEY=nr"; WRITE (1)2,"B",3; WRITE (1)2,"B",3; READ (1,KEY="2")N,C$,P,G; PRINT N,C$,P,G,; WRITE (1,DOM=THERE)2,"C",1  ! =>  2B 3 6 11
THERE: PRINT ERR
WRITE RECORD (9)"create table numbers(nr "+NR$+")"; OPEN (2)D$+"numbers;KEY=nr"; WRITE (2)0; WRITE (2)""; PRINT NUM(KEC(2))  ! =>  2

! A function creates the keys. An empty date gets its default in a new row, and stays when the row is written again, but
! a program that has read it can't clear it.
K$="varchar(16) not null primary key default (hex(randomblob(8)))"; IF POSTGRES THEN K$="uuid primary key default gen_random_uuid()"
IF MARIA THEN WRITE RECORD (9)"create sequence ticket_numbers"; K$="bigint primary key default nextval(ticket_numbers)"
WRITE RECORD (9)"create table tickets(id "+K$+", guest varchar(20), sold date not null default '2020-01-02')"
OPEN (3)D$+"tickets;KEY=id"; WRITE (3)0,"Miller",""; WRITE (3)"","Smith",""; A$=KEC(3); WRITE (3)A$,"Smythe",""
READ (3,KEY=A$)A$,G$,S$; PRINT FIN(3,"NUMREC"),G$,S$(1,4),; WRITE (3,ERR=*NEXT)A$,"lost",""
READ (3,KEY=A$)A$,G$; PRINT G$  ! => 2Smythe2020Smythe
CLOSE (3); OPEN (3)D$+"tickets;KEYDATA=id;REC=guest"; WRITE (3,KEY="")"Jones"; WRITE (3,KEY="")"Baker"; PRINT FIN(3,"NUMREC")  ! => 4

! PostgreSQL's views don't show the numbering of their tables.
IF POSTGRES THEN WRITE RECORD (9)"alter table orders rename to all_orders"; WRITE RECORD (9)"create view orders as select * from all_orders"
OPEN (4)D$+"orders;KEY=id"; WRITE (4)0,"Young",1; N=NUM(KEC(4)); WRITE (4)0,"Old",2; PRINT NUM(KEC(4))-N  ! =>  1

! MariaDB needs one setting before it adds a row with the number 0, and another one after it. If the connection is lost
! in between, the message says so.
IF MARIA THEN {
  WRITE RECORD (9)"create trigger slow before insert on orders for each row set @slept=sleep(20)"
  OPEN (5)D$+"orders;IND=id;REC=customer"; SHELL "$VLT_BUILD/vltwin cuts </dev/null &"
  WRITE (5,IND=0,ERR=*NEXT)"zero"
  IF POS("Lost connection"=MSG(-1))=0 THEN PRINT "not told: ",MSG(-1)
}
QUIT
FAILED: PRINT "error ",ERR," ",MSG(-1)
