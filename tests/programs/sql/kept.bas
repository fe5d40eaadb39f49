! Which values a table refuses, and which it keeps because the program has read only a part of them.
! databases: sqlite postgresql mariadb mysql ado
SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED; READ (9,KEY="select version()")V$; LAX=POS("Maria"=V$)>0
C$=""; IF LAX THEN C$=" character set utf8mb4"
WRITE RECORD (9)"create table art(code varchar(6) primary key, name varchar(20), price integer, note text)"+C$
OPEN (1)D$+"art;KEY=code"; OPEN (2)D$+"art;KEY=code"

! A record that is no longer the current one keeps its long note, and a letter outside of the character set.
DIM NOTE$(5000,"n"); WRITE RECORD (9)"insert into art values('A1','?ukasz',1,'"+NOTE$+"'),('A2','Bob',2,'')"
IF POS("Maria"=V$) THEN U$="_utf8mb4 x'C581756B61737A'" ELSE U$="chr(321)||'ukasz'"
IF V$="" THEN U$="char(321)||'ukasz'"
WRITE RECORD (9)"update art set name="+U$+" where code='A1'"
READ (1,KEY="A1")I$,N$,P,T$; READ (1,KEY="A2")J$
WRITE (1)I$,N$,222,T$; WRITE (2)I$,N$,223,T$; WRITE (1)I$,N$,224,T$
READ (9,KEY="select length(note),price from art where name="+U$)L,P; PRINT L,P  ! =>  5000 224

! A program doesn't overwrite values that another one has changed since it read the row.
READ (1,KEY="A1")I$,N$,P,T$; READ (2,KEY="A2")J$
SHELL WAIT "$VLT_BUILD/vltwin sell -ARG '"+D$+"'"; WRITE (1)I$,"Luke",P,T$; READ (2,KEY="A1")I$,N$,P; PRINT N$,P  ! => Luke 225

! Some databases treat two keys as equal that differ in a file.
WRITE (1)"Z001","Big",1; WRITE (1)"z001","small",2; READ (1,KEY="Z001")A$,N$; PRINT A$,N$  ! => Z001Big
WRITE (1)"BAR","one",1; WRITE (1)"BÄR","two",2; READ (1,KEY="BAR")A$,N$; PRINT A$,N$  ! => BARone
IF LAX THEN READ (1,KEY="z001")A$,N$; WRITE (1)"z001","mine",3; READ (1,KEY="z001")A$,N$; PRINT A$,N$ ELSE PRINT "z001mine"  ! => z001mine

! Columns that only a new row needs don't prevent changes of an existing one. A row whose key isn't unique is another one.
WRITE RECORD (9)"create table parts(id integer primary key, code varchar(6) unique, shelf integer, name varchar(9) not null)"
WRITE RECORD (9)"insert into parts values(1,'NUT',4,'Nut')"
OPEN (6)D$+"parts;KEY=id;REC=id,shelf"; WRITE (6)1,5; READ (9,KEY="select shelf from parts where id=1")N; PRINT N,
OPEN (7)D$+"parts;KEY=code;REC=code,shelf"; WRITE (7)"NUT",6; READ (9,KEY="select shelf from parts where id=1")N; PRINT N,
WRITE (7,DOM=*NEXT)"NUT",7; CLOSE (7); OPEN (7)D$+"parts;KEY=shelf;REC=shelf,code"; WRITE (7)6,"BOLT"
READ (9,KEY="select code,shelf from parts where id=1")I$,N; PRINT I$,N; CLOSE (6); CLOSE (7)  ! =>  5 6NUT 6

! A missing column, a missing right, and a file that can't be created
WRITE (1)"C1","c",1,"","more"; PRINT ERR,; WRITE (1)"C1","c",1,"","",""; READ (1,KEY="C1")A$; PRINT A$  ! =>  1C1
IF POS("[mysql]"=D$) THEN OPEN INPUT (3)D$+"art;KEY=code" ELSE OPEN (3)D$+"art;KEY=code;ACCESS=READ"
READ (3,KEY="C1")A$; WRITE (3)"C1","d"; PRINT ERR  ! =>  13
KEYED "names",20,0,-300; OPEN (8)"names"; WRITE (8,KEY="work")D$+"art","KEY=code"; CLOSE (8); PREFIX FILE "names"
KEYED "work",[1:1:6],0,-100; PRINT ERR,POS("PURGE"=MSG(-1))>0  ! =>  13 1

! Names that contain quotes
Q$=$22$; IF LAX THEN Q$="`"
WRITE RECORD (9)"create table "+Q$+"a"+Q$+Q$+"b"+Q$+"(id varchar(2) primary key, "+Q$+"c"+Q$+Q$+"d"+Q$+" integer)"
OPEN (4)D$+"a"+Q$+"b;KEY=id"; WRITE (4)"A1",5; READ (4,KEY="A1")A$,N; PRINT A$,N  ! => A1 5

! A backslash is an ordinary character, whatever the server's settings are.
IF POS("PostgreSQL"=V$) THEN WRITE RECORD (9)"set standard_conforming_strings=off"
IF LAX THEN WRITE RECORD (9)"set sql_mode='NO_BACKSLASH_ESCAPES'"
WRITE (1)"B1","\'; drop --\"; READ (1,KEY="B1")A$,N$; PRINT N$  ! => \'; drop --\

! A table without a key that is partly read doesn't prevent others from writing.
WRITE RECORD (9)"create table list(n integer)"; OPEN (5)D$+"list"; TRANSACTION BEGIN
FOR I=1 TO 1200; WRITE (5)I; NEXT I
TRANSACTION SAVE; READ (5)N; READ (5)N; SHELL WAIT "$VLT_BUILD/vltwin sell -ARG '"+D$+"'"
MORE: READ (5,END=ALL)M; N=N+1; GOTO MORE
ALL: READ (1,KEY="A1")I$,N$,P; PRINT N,P         ! =>  1200 226
