! The type of a column is widened while programs use the table.
! databases: postgresql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";UNIQUE"; WRITE RECORD (9)"create table t(k varchar(4) primary key, name varchar(5), n integer)"
OPEN (1)D$+"t;KEY=k"; FOR I=1 TO 9; WRITE (1)"A"+STR(I),"x",1; NEXT I
GOSUB WORK; WRITE RECORD (9)"alter table t alter name type varchar(40)"; GOSUB WORK
WRITE RECORD (9)"alter table t alter n type numeric(9,2)"; TRANSACTION BEGIN; GOSUB WORK; TRANSACTION SAVE
READ (9,KEY="select sum(n) from t")S; PRINT S  ! =>  63
END
WORK: FOR J=1 TO 2
SELECT K$,N$,N FROM 1 BEGIN ""
IF K$="A5" THEN EXTRACT (1,KEY=K$)K$,N$,N
WRITE (1)K$,N$,N+1
NEXT RECORD
NEXT J; RETURN
