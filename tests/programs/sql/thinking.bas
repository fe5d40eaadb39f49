! A program locks a record for longer than the server's timeout for idle transactions, and can still write it.
! databases: postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; WRITE RECORD (9)"create table cust(id varchar(6) primary key, n integer)"
OPEN (1)D$+"cust;KEY=id"; WRITE (1)"A1",1
EXTRACT (1,KEY="A1")I$,N; WAIT 1.5; WRITE (1)I$,N+1; READ (1,KEY="A1")I$,N; PRINT N,  ! =>  2 3
TRANSACTION BEGIN; WRITE (1)I$,N+1; WAIT 1.5; TRANSACTION SAVE; READ (1,KEY="A1")I$,N; PRINT N

! A report may take longer than the server allows for other statements.
S$="id"; V$=""; READ (9,KEY="select version()")V$
IF POS("PostgreSQL"=V$) THEN READ (9,KEY="select current_database()")V$; WRITE RECORD (9)"alter database "+V$+" set statement_timeout=200"; S$="cast(pg_sleep(0.5) as text)"
WRITE RECORD (9)"create view report as select id,"+S$+" as s from cust"; OPEN (2)D$+"report;KEY=id;UNIQUE=Y"; READ (2,KEY="A1")I$; PRINT I$  ! => A1
