! Formats of dates, numbers and bytes in records. Data that a record can't represent stays in the table.
! databases: sqlite postgresql mariadb
SETERR *PROCEED
D$=ENV("TEST_TABLES")+"v;KEY=id;"; OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table v(id integer primary key, born date, seen timestamp null, price decimal(10,2), name varchar(20), qty integer)"
WRITE RECORD (9)"insert into v values(1,'2024-01-15','2024-01-15 10:20:30',123.45,'Ann',7)"
OPEN (1)D$; READ (1,KEY="1"); PRINT BORN$," ",SEEN$,PRICE  ! => 2024-01-15 2024-01-15 10:20:30 123.45

! A date is written as it was read, and the time of day stays in the table.
OPEN (2)D$+"REC=id,born,seen;DATEFMT=DD.MM.YYYY"; READ (2,KEY="1")I,B$,T$; PRINT B$,T$  ! => 15.01.202415.01.2024
WRITE (2)1,"24.12.2023",T$; READ (1,KEY="1"); PRINT BORN$," ",SEEN$  ! => 2023-12-24 2024-01-15 10:20:30
OPEN (3)D$+"REC=id,born;ORLANDATE"; READ (3,KEY="1")I,B$; PRINT B$=CHR(63)+CHR(71)+"1224"  ! =>  1
WRITE (3)2,B$; READ (1,KEY="2"); PRINT BORN$     ! => 2023-12-24
OPEN (4)D$+"REC=id,born;KELTSDT"; READ (4,KEY="1")I,B$; PRINT B$; WRITE (4)2,"258AA5"; READ (1,KEY="2"); PRINT BORN$  ! => 258A8F
! => 2024-01-15

! Binary numbers, and columns that share a field
OPEN (5)D$+"REC=id,price:P4+name:5+qty"; READ RECORD (5,KEY="1")R$; PRINT R$="1"+SEP+$00003039$+"Ann  "+"7"+SEP  ! =>  1
WRITE RECORD (5)"3"+SEP+$0000008A$+"Bob  12"+SEP; READ (1,KEY="3"); PRINT NAME$,PRICE,QTY  ! => Bob 1.38 12
READ (5,KEY="3"); PRINT ID,NAME$,QTY             ! =>  3Bob   12

! Records of two types: the column in TYP= decides which fields they have.
WRITE RECORD (9)"create table ty(id integer primary key, kind varchar(1), name varchar(10), qty integer)"
OPEN (6)ENV("TEST_TABLES")+"ty;KEY=id;REC=id,kind,?[AB],name,?""~"",qty,'end';TYP=kind"
WRITE (6)1,"A","Ann"; WRITE (6)2,"C",5; READ (6,KEY="1"); PRINT ID,KIND$,NAME$; READ (6); PRINT ID,KIND$,QTY  ! =>  1AAnn
! =>  2C 5

! A table without a key can be read and filled, and its message says how to do more with it.
OPEN (7)ENV("TEST_TABLES")+"ty"; READ (7); PRINT NAME$; READ (7); READ (7,END=ALL)
ALL: READ (7,IND=1)I; PRINT I; READ (7,KEY="1")I; PRINT ERR,POS("KEY=id"=MSG(-1))>0  ! => Ann
! =>  2
! =>  13 1
READ (7,IND=-3)A$,T$,S,D,N; PRINT A$,T$,S,N  ! => nameC 10 1

! Other keys may contain parts of a separate one; numbers in a string column keep their order.
WRITE RECORD (9)"create table nr(nr char(8) primary key, name varchar(10))"
OPEN (10)ENV("TEST_TABLES")+"nr;KEYDATA=nr;KEY=name:D,nr;REC=name"; PRINT FIN(10,"KEY_DEFINITION")  ! => 8,[1:1:10:"D"]+[KEY:1:8]
OPEN (11)ENV("TEST_TABLES")+"nr;IND=nr;REC=name"; WRITE (11,IND=9)"nine"; WRITE (11)"ten"
READ (11,IND=10)N$; READ (10,KEY="00000009")M$; PRINT N$,M$  ! => tennine

! Numbers with more digits than BASIC numbers stay unchanged if only another field changes.
WRITE RECORD (9)"create table digits(id integer primary key, size decimal(30,5), name varchar(5))"
WRITE RECORD (9)"insert into digits values(1,1234567890123456789.12345,'a')"
READ RECORD (9,KEY="select size from digits")A$
OPEN (8)ENV("TEST_TABLES")+"digits;KEY=id"; READ (8,KEY="1")I,S; WRITE (8)I,S,"b"
READ RECORD (9,KEY="select size from digits")B$; READ (8,KEY="1")I,S,N$; PRINT A$=B$,N$  ! =>  1b

! Long and short strings in rows that are read together
WRITE RECORD (9)"create table notes(id integer primary key, note text, name varchar(90))"
OPEN (13)ENV("TEST_TABLES")+"notes;KEY=id"; C=0
FOR I=1 TO 40; WRITE (13)I,DIM(I*37,"n"),DIM(MOD(I*53,90)+1,CHR(128)); NEXT I; READ (13,KEY="0")I
FOR I=1 TO 40; READ (13)J,A$,B$; C=C+(J=I AND A$=DIM(I*37,"n") AND B$=DIM(MOD(I*53,90)+1,CHR(128))); NEXT I; PRINT C  ! =>  40
