! A program drops a temporary table and creates it again, each time with other column types.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"
FOR I=1 TO 4
IF MOD(I,2) THEN T$="varchar(5)"; V$="a,b,c," ELSE T$="integer"; V$="7,10,9,"
WRITE RECORD (9)"create table w(k "+T$+" primary key, n "+T$+")"; OPEN (1)D$+"w;KEY=k"
FOR J=1 TO 3; V=POS(","=V$); K$=MID(V$,1,V-1); V$=MID(V$,V+1); WRITE (1)K$,K$; NEXT J
SELECT K$,N$ FROM 1 BEGIN ""
PRINT K$,N$," ",
NEXT RECORD
READ (1,KEY=KEL(1))K$; WRITE (1)K$,"5"; READ (1,KEY=K$)K$,N$; PRINT K$,N$
CLOSE (1); WRITE RECORD (9)"drop table w"
NEXT I
! => aa bb cc c5
! => 77 99 1010 105
! => aa bb cc c5
! => 77 99 1010 105
