! databases: sqlite postgresql mariadb
! Table names, column names and statements with non-ASCII letters, whose length some drivers count in bytes.
D$=ENV("TEST_TABLES"); OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table größen(nr integer primary key, maß varchar(20), länge varchar(20))"
WRITE RECORD (9)"insert into größen values(1,'„5 €“','Zürich')"
OPEN (1)D$+"größen;KEY=nr"; READ (1,KEY="1")N,A$,B$; PRINT A$,B$  ! => „5 €“Zürich
WRITE (1,KEY="2")2,"Spaß“","‰"; OPEN (2)D$+"größen;KEY=länge"
READ (2,KEY="Zürich")N,A$; PRINT N                                ! =>  1
READ (2,KEY="‰")N,A$; PRINT N,A$                                  ! =>  2Spaß“

! A letter with the byte of the field separator doesn't end a field, as in tables.
WRITE RECORD (9)"insert into größen values(3,'Škoda','Š')"
READ (9,KEY="select maß,länge,nr from größen where nr=3")A$,B$,N; PRINT A$,B$,N  ! => ?koda? 3
READ (1,KEY="3")N,A$,B$; WRITE (1)N,A$,"new"                     ! the name stays in the table as it is
READ (9,KEY="select nr from größen where maß='Škoda' and länge='new'")N; PRINT N  ! =>  3
! With another separator, such letters are read and written like all others.
SET_PARAM 'FS'=31; OPEN (4)D$+"größen;KEY=nr"; READ (4,KEY="3")N,A$; PRINT A$  ! => Škoda
WRITE (4)4,"Šárka","neu"; READ (4,KEY="4")N,A$,B$; PRINT A$," ",B$; SET_PARAM 'FS'=138  ! => Šárka neu

! A folder name with such letters, and one with letters outside of the character set
FOR I=1 TO 2
IF I=1 THEN F$="Büro" ELSE F$=$C581C3B364C5BA$
DIRECTORY F$; OPEN (3)"[odb];;CONNECT={Driver=SQLite3;Database="+REPLACE(DIR(""),"\","/")+F$+"/shop.db}"
WRITE RECORD (3)"create table t(a integer)"; CLOSE (3)
NEXT I
SHELL WAIT "ls */shop.db | wc -l"                                 ! => 2
