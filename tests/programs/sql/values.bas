! A value that a record can't represent stays in the table as it is.
! databases: sqlite
OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table cust(id varchar(6) primary key, name varchar(10), credit integer)"
WRITE RECORD (9)"insert into cust values('A1', char(321)||'ukasz', 1)"
OPEN (1)"[odb]test;cust;KEY=id"
READ (1,KEY="A1")I$,N$; PRINT N$                 ! => ?ukasz
WRITE (1)I$,N$,2; WRITE (1)I$,N$
OPEN (2)"[odb]test;;TSQL=select unicode(name),credit from cust"
READ (2)U,C; PRINT U,C                           ! =>  321 2
! The defaults of a database aren't known here: an empty field is written as empty.
WRITE RECORD (9)"create table sales(id varchar(3) primary key, qty integer default 7)"
OPEN (8)"[odb]test;sales;KEY=id"; WRITE (8)"a"; WRITE (8)"a",""; CLOSE (8)
OPEN (8)"[odb]test;;TSQL=select quote(qty) from sales"; READ (8)A$; PRINT A$ ! => NULL
READ (2,KEY="delete from cust",ERR=*NEXT)U; PRINT "It ran"
PRINT ERR; READ (2,IND=0,ERR=*NEXT)U; PRINT "Some row"  ! =>  13
PRINT FIN(1,"NUMREC")                            ! => 1
WRITE (1)I$,"Luke"; READ (1,KEY="A1")I$,N$; PRINT N$  ! => Luke

! Views with triggers: one row stays one row, and can be removed.
WRITE RECORD (9)"create view staff as select id,name,credit from cust"; WRITE RECORD (9)"insert into cust values('A2','Bob',5)"
WRITE RECORD (9)"create trigger tu instead of update on staff begin update cust set name=new.name where id=old.id; end"
WRITE RECORD (9)"create trigger ti instead of insert on staff begin insert into cust values(new.id||'+',new.name,0); end"
WRITE RECORD (9)"create trigger td instead of delete on staff begin delete from cust where id=old.id; end"
OPEN (6)"[odb]test;staff;KEY=id"; READ (6,KEY="A2")I$,N$; WRITE (6)I$,"Rob"; READ (6,KEY="A2")I$,N$; PRINT N$,FIN(1,"NUMREC"),  ! => Rob21
REMOVE (6); PRINT FIN(1,"NUMREC"); CLOSE (6)

! A number that is printed with an exponent
WRITE RECORD (9)"create table sizes(nr integer primary key, size double precision)"
OPEN (3)"[odb]test;sizes;KEY=nr"; WRITE (3)1,-1E20
READ (3,KEY="1")A,F; PRINT F                     ! => -.1E+21

! Longer strings from other software are read completely, and cut off if columns share a field.
WRITE RECORD (9)"create table wide(id varchar(4) primary key, name varchar(5), n integer)"
WRITE RECORD (9)"insert into wide values('A1','Schmidt & Sohn',1)"
OPEN (4)"[odb]test;wide;KEY=id"; READ (4,KEY="A1")I$,N$; PRINT N$  ! => Schmidt & Sohn
WRITE (4)I$,N$,2; READ (4,KEY="A1")I$,N$,N; PRINT N$,N             ! => Schmidt & Sohn 2
OPEN (5)"[odb]test;wide;KEY=id;REC=id+name,n"; READ RECORD (5,KEY="A1")R$; PRINT MID(R$,1,9); WRITE RECORD (5)R$  ! => A1  Schmi
READ (4,KEY="A1")I$,N$; PRINT N$                                   ! => Schmidt & Sohn
