! databases: sqlite postgresql mariadb
! Tables, columns and statements with letters beyond ASCII, of which drivers may count the bytes.
D$=ENV("TEST_TABLES"); OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table größen(nr integer primary key, maß varchar(20), länge varchar(20))"
WRITE RECORD (9)"insert into größen values(1,'„5 €“','Zürich')"
OPEN (1)D$+"größen;KEY=nr"; READ (1,KEY="1")N,A$,B$; PRINT A$,B$  ! => „5 €“Zürich
WRITE (1,KEY="2")2,"Spaß“","‰"; OPEN (2)D$+"größen;KEY=länge"
READ (2,KEY="Zürich")N,A$; PRINT N                                ! =>  1
READ (2,KEY="‰")N,A$; PRINT N,A$                                  ! =>  2Spaß“
