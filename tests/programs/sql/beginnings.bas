! The same names in a keyed file and in a table, some with trailing spaces: both return the same records for the first
! letters of a name, for a whole name, and after a group.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); X=INT(NUM(ENV("SEED"),ERR=*NEXT)); IF X=0 THEN X=3
OPEN (9)D$+";"; V$=""; READ (9,KEY="select version()",ERR=*NEXT)V$
COLLATE$=""; IF POS("Maria"=V$) THEN COLLATE$=" collate utf8mb4_general_ci"
UNICODE$=COLLATE$
GOSUB COMPARE; IF COLLATE$="" THEN GOTO DONE
COLLATE$=" collate utf8mb4_nopad_bin"; WRITE RECORD (9)"drop table names"; GOSUB COMPARE
COLLATE$=" character set latin1 collate latin1_general_ci"; WRITE RECORD (9)"drop table names"; GOSUB COMPARE
DONE: PRINT "same"  ! => same

! A column for very long strings
T$="text"; IF COLLATE$<>"" THEN T$="longtext collate utf8mb4_nopad_bin"
WRITE RECORD (9)"create table books(id integer primary key, title "+T$+")"; WRITE RECORD (9)"insert into books values(1,'Lima'),(2,'Lima '),(3,'Lisbon')"
OPEN (3)D$+"books;KEY=title;REC=title:4,id"
SELECT T$,N FROM 3 BEGIN "Lima" END "Lima"
PRINT N,                                         ! =>  1 2
NEXT RECORD
PRINT

! Rows without a region have NULL there, or an empty string. A descending key also finds a row with trailing spaces.
WRITE RECORD (9)"create table shops(id integer primary key, region varchar(4), town varchar(8))"
WRITE RECORD (9)"insert into shops values(1,'','Rome'),(2,null,'Ulm'),(3,'N','Oslo'),(4,'','Bern')"
OPEN (4)D$+"shops;KEY=id;KEY=region,town"; N=0
SELECT I,R$,T$ FROM 4,KNO=1 BEGIN "    " END "    "
N=N+I
NEXT RECORD
PRINT N                                          ! =>  7
WRITE RECORD (9)"create table codes(code varchar(6) primary key, n integer)"; WRITE RECORD (9)"insert into codes values('A1',1),('B1  ',2),('C1',3)"
OPEN (6)D$+"codes;KEY=code:D"; M=0
SELECT C$,N FROM 6 BEGIN "B1" END "A1"
M=M+N
NEXT RECORD
PRINT M                                          ! =>  3

! A range may begin and end with a year that the company has no rows for, and the company's code may have trailing spaces.
WRITE RECORD (9)"create table years(company varchar(4), year integer, nr integer, primary key(company,year,nr))"
WRITE RECORD (9)"insert into years values('A1 ',2021,1),('A1 ',2023,2),('A1 ',2025,4)"; M=0
OPEN (7)D$+"years;KEY=company,year,nr;REC=company,year:4,nr:1"
SELECT C$,Y,N FROM 7 BEGIN "A1  20221" END "A1  20269"
M=M+N
NEXT RECORD
PRINT M                                          ! =>  6

! Descending keys and keys in upper case also find a group in spite of trailing spaces. A range that ends before it begins
! has no records. After KEY(, the key from KEC( still finds the current record.
WRITE RECORD (9)"create table staff(id integer primary key, company varchar(4), name varchar(6))"
WRITE RECORD (9)"insert into staff values(1,'B ','ROSE'),(2,'B ','ANN'),(3,'A',''),(4,'A','TOM')"
OPEN (8)D$+"staff;KEY=id;KEY=company:D,name;KEY=company:C,name:C"; L$=""
READ (8,KEY="B",KNO=1,DOM=*NEXT)
READ (8)I; PRINT I," ",
PRINT KEP(8,KNO=1,KEY="A"),
SELECT I FROM 8,KNO=2 BEGIN "B":"ROSE" END "A"
L$=L$+"reversed "
NEXT RECORD
SELECT I FROM 8,KNO=2 BEGIN "" END "B":"ANN"
L$=L$+STR(I)
NEXT RECORD
PRINT " ",L$                                     ! =>  2 B   ROSE 342
READ (8,KEY="1",KNO=0)I; K$=KEY(8); READ (8,KEY=KEC(8))I; PRINT I  ! =>  1

! An index finds short ranges, missing keys and the next row, wherever they are among 100,000 rows of a company. It also
! finds the beginning of a name if the key descends.
WRITE RECORD (9)"create table stock(id integer primary key, company varchar(4), article integer, place integer, name varchar(9)"+UNICODE$+")"
IF COLLATE$<>"" THEN WRITE RECORD (9)"set max_recursive_iterations=100000"
WRITE RECORD (9)"insert into stock with recursive n(i) as (select 1 union all select i+1 from n where i<100000) select i,'A1',i,1,i+100000 from n"
WRITE RECORD (9)"create index places on stock(company,article,place)"; WRITE RECORD (9)"create index by_name on stock(name,company)"
OPEN (5)D$+"stock;KEY=company,article,place;KEY=name:D"; DIM T[0:4]; K$=KEL(5)
FOR I=0 TO 4
IF I=1 THEN K$=KEF(5) ELSE IF I=3 THEN READ (5,RNO=50000)*; K$=KEC(5)
X=TIMER(0)
FOR J=1 TO 200
IF I=2 THEN READ (5,KEY=K$(1,LEN(K$)-1)+"2",DOM=SOUGHT)*
IF I=3 THEN READ (5,KEY=K$)*; READ (5)*; GOTO SOUGHT
IF I=4 THEN KEY_NR=1; K$="100500"
SELECT C$ FROM 5,KNO=KEY_NR BEGIN K$ END K$
NEXT RECORD
SOUGHT: NEXT J
T[I]=TIMER(1); NEXT I
FOR I=1 TO 4; PRINT T[I]<T[0]*10+.5,; NEXT I      ! =>  1 1 1 1
PRINT
QUIT

COMPARE: DIM R$[1:2]; ERASE "names",ERR=*NEXT
KEYED "names",[1:1:3],[1:1:3]+[2:1:3],0,-40; OPEN (1)"names"
WRITE RECORD (9)"create table names(name varchar(5)"+COLLATE$+" primary key, nr varchar(3))"; OPEN (2)D$+"names;KEY=name;KEY=name,nr;REC=name:3,nr"
FOR I=1 TO 40
GOSUB NAME; GOSUB RANDOM; READ (1,KEY=N$,DOM=*NEXT); GOTO KNOWN
WRITE (1)N$,STR(I); WRITE RECORD (9)"insert into names values('"+N$+MID("  ",1,MOD(R,3))+"','"+STR(I)+"')"
KNOWN: NEXT I
FOR I=1 TO 300
GOSUB NAME; A$=N$; GOSUB NAME; B$=N$; GOSUB RANDOM; K=MOD(R,2); GOSUB RANDOM; OP=MOD(R,9)
FOR C=1 TO 2; R$[C]=""; GOSUB DO; NEXT C
IF REPLACE(REPLACE(R$[1],$00$,"")," ","")<>REPLACE(R$[2]," ","") THEN PRINT "step ",I," ",OP," key ",K," ",A$," ",B$,": file ",R$[1],", table ",R$[2],COLLATE$; PRINT KEN(2); QUIT
NEXT I
CLOSE (1); CLOSE (2); RETURN

DO: ON OP GOTO GROUP,WHOLE,BEHIND,BETWEEN,EXACT,AFTER,BEFORE,PAIRS,PAIR
GROUP: S$=A$; E$=A$+$FF$; GOTO RANGE
WHOLE: S$=A$; E$=A$; GOTO RANGE
BEHIND: S$=MID(A$,1,2)+$FF$; E$=B$+$FF$; GOTO RANGE
BETWEEN: S$=A$; E$=B$
GOTO RANGE
PAIRS: S$=MID(A$+$000000$,1,3)+STR(I); E$=MID(B$+$000000$,1,3)+STR(I); K=1
RANGE: SELECT N$,NR$ FROM C,KNO=K BEGIN S$ END E$
R$[C]=R$[C]+NR$+"/"
NEXT RECORD
RETURN
EXACT: NR$="none"; READ (C,KEY=A$,KNO=0,DOM=*NEXT)N$,NR$
R$[C]=NR$; RETURN
AFTER: READ (C,KEY=MID(A$,1,2)+$FF$,KNO=K,DOM=*NEXT)
R$[C]=KEY(C,END=*NEXT); NR$="end"; READ (C,END=*NEXT)N$,NR$
R$[C]=R$[C]+"/"+NR$; RETURN
BEFORE: READ (C,KEY=MID(A$,1,2)+$FF$,KNO=K,DOM=*NEXT)
R$[C]=KEP(C,END=*NEXT); RETURN
PAIR: READ (C,KEY=MID(A$+$000000$,1,3)+STR(I),KNO=1,DOM=*NEXT)
R$[C]=KEY(C,END=*NEXT); NR$="end"; READ (C,END=*NEXT)N$,NR$
R$[C]=R$[C]+"/"+NR$; RETURN
NAME: N$=""; GOSUB RANDOM; FOR L=0 TO MOD(R,3); GOSUB RANDOM; N$=N$+MID("AMYZ",MOD(R,4)+1,1); NEXT L; RETURN
RANDOM: X=MOD(X*7621+1,32768); R=INT(X/7); RETURN
