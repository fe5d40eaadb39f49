! Collations that treat different letters as equal: no row is omitted where a page ends between two of them.
! databases: mariadb mysql
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"
WRITE RECORD (9)"create table streets(name varchar(9) collate utf8mb4_unicode_ci, n integer)"
FOR I=1 TO 6; WRITE RECORD (9)"insert into streets values('a"+STR(I)+"',"+STR(I)+")"; NEXT I
WRITE RECORD (9)"insert into streets values('strasse',7),('stra"+$DF$+"e',8),('z',9)"
OPEN (1)D$+"streets;KEY=name"
SELECT A$,N FROM 1 BEGIN ""
S=S+N
NEXT RECORD
PRINT S  ! =>  45
