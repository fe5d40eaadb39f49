! New rows that the database numbers, and columns that it calculates.
! databases: sqlite postgresql mariadb mysql ado
SETERR FAILED; D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; V$=""; READ (9,KEY="select version()",ERR=*NEXT)V$
POSTGRES=POS("PostgreSQL"=V$)>0; MARIA=POS("Maria"=V$)>0
NR$="integer primary key autoincrement"; IF MARIA THEN NR$="integer primary key auto_increment"
IF POSTGRES THEN NR$="serial primary key"
WRITE RECORD (9)"create table orders(id "+NR$+", customer varchar(20), total decimal(10,2))"

! Without a number, or with 0, a row gets the next one, and the channel knows it. A record that is held stays held.
OPEN (1)D$+"orders;KEY=id"; WRITE (1)"","Miller",10; PRINT NUM(KEC(1)),; WRITE (1)0,"Smith",20; PRINT NUM(KEC(1)),
ID=0; CUSTOMER$="Baker"; TOTAL=30; WRITE (1); PRINT NUM(KEC(1)),; EXTRACT (1,KEY="1"); ID=0; WRITE (1); PRINT NUM(KEC(1))  ! =>  1 2 3 4
TRANSACTION BEGIN; EXTRACT (1,KEY="2"); WRITE (1)"","Jones",5; PRINT NUM(KEC(1)),; TRANSACTION SAVE
READ (1,KEY="5"); TOTAL=6; WRITE (1); READ (1,KEY="1"); PRINT CUSTOMER$,TOTAL,FIN(1,"NUMREC")  ! =>  5Miller 105
CLOSE (1)

! A number that stands beside the record is the program's own, also 0.
OPEN (1)D$+"orders;IND=id;REC=customer"; WRITE (1,IND=0)"zero"; WRITE (1,IND=1)"one"; READ (1,IND=0)A$; READ (1,IND=1)B$; PRINT A$,B$  ! => zeroone
CLOSE (1); OPEN (1)D$+"orders;KEYDATA=id;REC=customer"; WRITE (1,KEY="0")"none"; READ (1,KEY="0")A$; WRITE (1,KEY="")"new"; PRINT A$,NUM(KEC(1))  ! => none 6
CLOSE (1)

! Programs number records from 0 where nothing else does.
WRITE RECORD (9)"create table months(id integer primary key, name varchar(3))"; OPEN (1)D$+"months;KEY=id"
FOR I=0 TO 3; WRITE (1)I,MID("JanFebMarApr",I*3+1,3); NEXT I; READ (1,KEY="0")I,A$; PRINT A$,FIN(1,"NUMREC")  ! => Jan4
CLOSE (1)

! The number stands beside another key, comes from nobody else, or is all that the table has.
IF POSTGRES THEN NR$="integer generated always as identity primary key"
WRITE RECORD (9)"create table parts(nr "+NR$+", code varchar(4) unique, price integer, gross integer generated always as (price*2) stored)"
OPEN (1)D$+"parts;KEY=code;KEY=nr;KEY=gross"; WRITE (1)0,"A",5,0; PRINT NUM(KEC(1,KNO=1)),NUM(KEC(1,KNO=2)),  ! =>  1 10 2
WRITE (1)0,"B",1,0; WRITE (1)0,"B",2,0; PRINT NUM(KEC(1,KNO=1))
READ (1,KEY="A",KNO=0)N,C$,P,G; WRITE (1)N,C$,P+1,G; WRITE (1)N,C$,P+1,G; READ (1,KEY="A")N,C$,P,G; PRINT N,C$,P,G  ! =>  1A 6 12
CLOSE (1); OPEN (1)D$+"parts;KEY=nr"; WRITE (1)2,"B",3; WRITE (1)2,"B",3; READ (1,KEY="2")N,C$,P,G; PRINT N,C$,P,G,; WRITE (1,DOM=THERE)2,"C",1  ! =>  2B 3 6 11
THERE: PRINT ERR
WRITE RECORD (9)"create table numbers(nr "+NR$+")"; OPEN (2)D$+"numbers;KEY=nr"; WRITE (2)0; WRITE (2)""; PRINT NUM(KEC(2))  ! =>  2
QUIT
FAILED: PRINT "error ",ERR," ",MSG(-1)
