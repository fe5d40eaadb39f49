! Unusual column names and types in tables of other software.
! databases: sqlite postgresql mariadb mysql
SETERR *PROCEED; D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; V$=""; READ (9,KEY="select version()")V$; Q$=$22$; IF POS("Maria"=V$) THEN Q$="`"

! Columns with the names of BASIC keywords
WRITE RECORD (9)"create table words(id integer primary key, "+REPLACE("`to` integer, `and` integer, `err` integer, `rnd` integer, `key` integer)","`",Q$)
OPEN (1)D$+"words;KEY=id"; ID=1; TO_=2; AND_=3; ERR_=4; RND_=5; KEY=6; WRITE (1); TO_=0; ERR_=0; READ (1,KEY="1"); PRINT TO_,AND_,ERR_,RND_,KEY  ! =>  2 3 4 5 6

! Values of an ENUM work as keys: a loop by them reads all rows. No other value is accepted, nor an invalid
! year.
A$="varchar(5)"; B$="integer"; IF Q$="`" THEN A$="enum('small','large','big')"; B$="year"
WRITE RECORD (9)"create table shoes(id integer primary key, size "+A$+" not null, made "+B$+")"; OPEN (15)D$+"shoes;KEY=id;KEY=size,id;KEY=size:D,id"
FOR I=1 TO 60; WRITE (15)I,MID("smalllargebig",MOD(I,3)*5+1,5),0; NEXT I
FOR K=1 TO 2; N=0; L$=""
SELECT ID,SIZE$ FROM 15,KNO=K BEGIN ""
N=N+1; IF SIZE$<>L$ THEN PRINT SIZE$," ",; L$=SIZE$
NEXT RECORD
PRINT N,; NEXT K; WRITE (15)61,"medium"; PRINT ERR,  ! => big large small  60small large big  60 15 0
READ (15,KEY="1",KNO=0)I,A$,MADE; PRINT MADE

! The database's reason for refusing a new row, and the name of a schema
WRITE RECORD (9)"create table codes(id integer primary key, code varchar(4) unique)"
OPEN (2)D$+"codes;KEY=id"; WRITE (2)1,"A"; WRITE (2)2,"A"; PRINT ERR,POS("code"=MSG(-1))>0,  ! =>  11 1 0
WRITE (2)2,"B"; READ (2,KEY="2")I; WRITE (2)1,"C"; READ (2,KEY="7")I; PRINT POS("code"=MSG(-1))>0
OPEN (3)D$+"sales.codes"; IF POS("[mysql]"=D$) THEN A$="sales;codes" ELSE IF Q$="`" THEN A$="codes;DB=sales" ELSE A$="codes;SCHEMA=sales"
PRINT ERR,POS(A$=MSG(-1))>0                      ! =>  12 1

! A string that the record shows only in part isn't shortened, and another one can replace it.
WRITE RECORD (9)"create table notes(id integer primary key, note text)"; WRITE RECORD (9)"insert into notes values(1,'"+DIM(5000,"a long text, ")+"')"
OPEN (4)D$+"notes;KEY=id"; READ (4,KEY="1")I,N$; WRITE (4)I,N$+"more"; PRINT ERR,POS("TEXTMAX=5000"=MSG(-1))>0,; WRITE (4)I,"Today: "+N$; PRINT ERR  ! =>  15 1 15
OPEN (5)D$+"notes;KEY=id;TEXTMAX=9000"; READ (5,KEY="1")I,N$; WRITE (5)I,N$+"more"; READ (9,KEY="select length(note) from notes")L; WRITE (4)I,"new"; READ (4,KEY="1")I,N$; PRINT L,N$  ! =>  5004new

! Binary columns in lists: bytes may be separators, and a value that is too long for the record isn't cut off.
B$="blob"; IF POS("PostgreSQL"=V$) THEN B$="bytea"
WRITE RECORD (9)"create table staff(id integer primary key, photo "+B$+", name varchar(20), note text)"
OPEN (7)D$+"staff;KEY=id;REC=id,photo:B5,name"; WRITE (7)1,$068A07$,"Christopher Columbus"; READ (7,KEY="1")I,P$,N$; PRINT HEX(P$)," ",N$  ! => 068A070000 Christopher Columbus
READ (77)X$; WRITE (7)2,DIM(6,"x"),"y"; PRINT ERR,; READ (7,KEY="1"); PHOTO$=DIM(6,"x"); READ (77)X$; WRITE (7); PRINT ERR,POS("5 bytes"=MSG(-1))>0  ! =>  15 15 1
OPEN (8)D$+"staff;KEY=id;REC=id,photo:B2,name:10"; READ (8,KEY="1"); PHOTO$=$0606$; READ (77)X$; WRITE (8); PRINT ERR,; READ (8,KEY="1"); READ (77)X$; WRITE (8); PRINT ERR,
OPEN (9)D$+";"; WRITE RECORD (9)"update staff set photo=null"; READ (8,KEY="1"); NAME$="Kristopher"; READ (77)X$; WRITE (8); PRINT ERR,POS("REC=name:20"=MSG(-1))>0,; NAME$="Bob"; READ (77)X$; WRITE (8); PRINT ERR  ! =>  15 14 15 1 14

! A copied record contains the whole long string. What is added to a copy is refused as in the record itself.
WRITE RECORD (9)"update staff set note='"+DIM(5000,"a long text, ")+"'"; OPEN (10)D$+"staff;KEY=id"; READ (10,KEY="1"); ID=7; WRITE (10)
READ (9,KEY="select length(note) from staff where id=7")L; READ (10,KEY="1"); ID=8; NOTE$=NOTE$+"!"; READ (77)X$; WRITE (10); PRINT L,ERR  ! =>  5000 15

! Two channels of a program: each changes the intended record. Changes that RESTORE has undone can be written again.
OPEN (11)D$+"staff;KEY=id;REC=id,name,note"; OPEN (12)D$+"staff;KEY=id;REC=id,name,note"; WRITE (11)9,"a","b"
READ (11,KEY="9")I,N$,T$; READ (12,KEY="9")I,A$,B$; WRITE (12)I,"other",B$; WRITE (11)I,N$,"1"; WRITE (11)I,N$,"2"; READ (12,KEY="9")I,A$,B$; PRINT A$,B$,
TRANSACTION BEGIN; WRITE (11)I,"un","do"; TRANSACTION RESTORE; WRITE (11)I,"un","do"; READ (12,KEY="9")I,A$,B$; PRINT A$,B$  ! => other2undo

! An empty string and NULL, or trailing spaces, look the same in a key: the current row is meant.
WRITE RECORD (9)"create table blanks(id integer primary key, t varchar(5))"; WRITE RECORD (9)"insert into blanks values(1,null),(2,''),(3,'x')"
OPEN (13)D$+"blanks;KEY=t"; READ (13); READ (13); EXTRACT (13,KEY=KEC(13)); PRINT ID,; REMOVE (13,KEY=KEC(13)); READ (13,KEY=""); PRINT ID,FIN(13,"NUMREC")  ! =>  2 12

! Types that only one database has
IF Q$="`" THEN GOSUB BITS ELSE IF V$="" THEN GOSUB INVENTED ELSE GOSUB KEYS
IF FOUND$=WANTED$ THEN PRINT "found" ELSE PRINT FOUND$  ! => found

! Column names that lead to the same variable: the last column has it, and the others get names of their own. A point is
! part of a name, also next to a column with the name of the rest.
WRITE RECORD (9)REPLACE("create table sums(id integer primary key, `Sales %` integer, `Sales €` integer, `to` integer, to_ integer, `Art.Nr` varchar(5), `Nr` varchar(5))","`",Q$)
WRITE RECORD (9)"insert into sums values(1,10,20,30,40,'A','B')"; OPEN (20)D$+"sums;KEY=id;REC=Sales %,Sales €,id,id,to,to_,Art.Nr,Nr"; PRINT REPLACE(FIELD_LIST(20:*,""),SEP," ")  ! => SALES___ SALES__ ID ID TO__ TO_ ART_NR NR
CLOSE (20); OPEN (20)D$+"sums;KEY=id"; READ (20,KEY="1"); TO_=41; WRITE (20); READ RECORD (20,KEY="1")R$; PRINT REPLACE(R$,SEP," ")  ! => 1 10 20 30 41 A B
N=0; WRITE RECORD (9)REPLACE("create table ratios(`a:b` varchar(4) primary key, n integer)","`",Q$); OPEN (25)D$+"ratios;KEY="+$22$+"a:b"+$22$+":D"
WRITE (25)"1:2",7; READ (25,KEY="1:2"); PRINT N   ! =>  7

! A column whose name has letters outside of the character set isn't part of the record. MariaDB's driver can't do this.
A$=HEX("create table stock(id integer primary key, Ilo"+$C59BC487$+" integer default 7, name varchar(5))")
IF V$="" THEN SHELL WAIT "python3 -c ""import sqlite3; sqlite3.connect('test.db').execute(bytes.fromhex('"+A$+"').decode())"""
IF POS("PostgreSQL"=V$) THEN WRITE RECORD (9)"do $$ begin execute convert_from(decode('"+A$+"','hex'),'UTF8'); end $$"
IF POS("[mysql]"=D$) THEN WRITE RECORD (9)"execute immediate convert(x'"+A$+"' using utf8mb4)"
IF POS("[mysql]"=D$)=0 AND Q$="`" THEN WRITE RECORD (9)"create table stock(id integer primary key, name varchar(5))"
OPEN (21)D$+"stock;KEY=id"; WRITE (21)1,"nut"; READ RECORD (21,KEY="1")R$; PRINT REPLACE(R$,SEP," "),REPLACE(FIELD_LIST(21:*,""),SEP," ")  ! => 1 nut ID NAME

! All rows of a view
WRITE RECORD (9)"create table many(qty integer)"; WRITE RECORD (9)"insert into many values(1)"
FOR I=1 TO 11; WRITE RECORD (9)"insert into many select qty from many"; NEXT I
WRITE RECORD (9)"create view all_of_them as select qty from many"; OPEN (22)D$+"all_of_them"; N=0
SELECT * FROM 22
N=N+1
NEXT RECORD
PRINT N  ! =>  2048
WRITE RECORD (9)"create view both_years as select id from shoes union all select id+100 from shoes"; OPEN (24)D$+"both_years;KEY=id"; N=0
SELECT ID FROM 24 BEGIN ""
N=N+1
NEXT RECORD
READ (24,KEY="101")ID; PRINT N,ID  ! =>  120 101

! A timestamp that a program has read can't be cleared. MariaDB would store the current time instead.
WRITE RECORD (9)"create table visits(id integer primary key, came timestamp not null default '2024-01-15 10:00:00')"
OPEN (23)D$+"visits;KEY=id"; WRITE (23)1,""; READ (23,KEY="1"); CAME$=""; READ (77)X$; WRITE (23); PRINT ERR,; READ (23,KEY="1"); PRINT " ",CAME$(1,16)  ! =>  15 2024-01-15 10:00
QUIT

! A key that no row can have, also during a transaction, and strings that are longer than the driver reports
KEYS: WRITE RECORD (9)"create table keys(id integer primary key, uid uuid, flags bit(8), took interval(0))"
WRITE RECORD (9)"insert into keys values(1,null,b'10101010','1 year 2 mons 3 days 04:05:06')"
OPEN (6)D$+"keys;KEY=id;KEY=uid"; TRANSACTION BEGIN; WRITE (6)2
READ (6,KEY="4006381333931",DOM=*PROCEED); FOUND$=STR(ERR); FIND (6,KEY="1.5",DOM=*PROCEED); FOUND$=FOUND$+STR(ERR)
EXTRACT (6,KEY="99999999999",DOM=*PROCEED); FOUND$=FOUND$+STR(ERR); READ (6,KEY="x",KNO=1,DOM=*PROCEED); FOUND$=FOUND$+STR(ERR)
TRANSACTION SAVE; READ (6,KEY="1",KNO=0); FOUND$=FOUND$+FLAGS$+TOOK$+FIN(6,"NUMREC"); WANTED$="11111111101010101 year 2 mons 3 days 04:05:062"
! These types look like strings, but accept no padding with spaces or other letters at the end of a range.
WRITE RECORD (9)"create type states as enum('new','open','done')"; WRITE RECORD (9)"create table jobs(id uuid primary key, state states)"
WRITE RECORD (9)"insert into jobs values('a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11','done'),('a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a12','new')"
OPEN (14)D$+"jobs;KEY=id;KEY=state;KEY=state:D"; K$=KEF(14); OPEN (17)"[ado]test;jobs;KEY=state"
SELECT I$,S$ FROM 14,KNO=0 BEGIN K$ END K$
FOUND$=FOUND$+S$
NEXT RECORD
SELECT I$,S$ FROM 14,KNO=1 BEGIN "new" END "new"
FOUND$=FOUND$+S$
NEXT RECORD
SELECT I$,S$ FROM 14,KNO=2 BEGIN "done" END "new"
FOUND$=FOUND$+S$
NEXT RECORD
SELECT I$,S$ FROM 17 BEGIN ""
FOUND$=FOUND$+S$
NEXT RECORD
WANTED$=WANTED$+"donenewdonenewnewdone"
RETURN

! Bits are numbers, whether a program has them as numbers or as bytes.
BITS: WRITE RECORD (9)"create table flags(id integer primary key, f bit(1), g bit(12))"
OPEN (6)D$+"flags;KEY=id;KEY=f,id"; WRITE (6)1,1,2730; WRITE (6)2,$00$,$0102$; WRITE (6)3,$01$; READ (6,KEY="1")I,F,G; WRITE (6)I,F,G+1
SELECT I,F,G FROM 6,KNO=1 BEGIN ""
FOUND$=FOUND$+STR(I)+STR(F)+STR(G)+" "
NEXT RECORD
READ (9,KEY="select f,g,bin(g) from flags where id=1")F,G,B$; FOUND$=FOUND$+STR(F)+STR(G)+B$; WANTED$="20258 112731 310 12731101010101011"
RETURN

! SQLite ignores these types: each value is a number or a string.
INVENTED: WRITE RECORD (9)"create table things(id uuid primary key, name string, data json, price money)"
OPEN (6)D$+"things;KEY=id"; WRITE (6)"a0-1","Miller","[1]",12.5; WRITE (6)"12","7","{}",1
READ (6,KEY="a0-1"); FOUND$=ID$+NAME$+DATA$+STR(PRICE); READ (6,KEY="12"); FOUND$=FOUND$+ID$+NAME$+DATA$; WANTED$="a0-1Miller[1]12.5127{}"
RETURN
