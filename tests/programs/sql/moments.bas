! The first and last dates and times that a database can store: each is found by its key, and loops by these keys end.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED; READ (9,KEY="select version()")V$
T$="timestamp"; E$="9999-12-31"; B$="0001-01-01"
IF POS("Maria"=V$) THEN T$="datetime(6)"
IF POS("PostgreSQL"=V$) THEN E$="infinity"; B$="-infinity"
WRITE RECORD (9)"create table price(nr integer primary key, until date, since "+T$+")"
FOR I=1 TO 40 STEP 2
WRITE RECORD (9)"insert into price values("+STR(I)+",'"+E$+"','2026-01-02 03:04:05.678901'),("+STR(I+1)+",'2026-01-31','"+B$+"')"
NEXT I
OPEN (1)D$+"price;KEY=nr;KEY=until,nr;KEY=since,nr"
FOR K=1 TO 2
N=0; L=0
SELECT NR,U$ FROM 1,KNO=K BEGIN ""
N=N+1; L=NR
NEXT RECORD
K$=KEL(1,KNO=K); NR=0; READ (1,KEY=K$,KNO=K)NR,U$; PRINT N,L,NR
NEXT K
! =>  40 39 39
! =>  40 39 39
READ (1,KEY="39",KNO=0)NR,U$,S$; IF U$<>E$ AND POS("[ado]"=D$)=0 THEN PRINT U$
WRITE (1)NR,"2026-02-28",S$; WRITE (1,KNO=0)99,U$,S$; READ (9,KEY="select count(*) from price where until='"+E$+"'")N; PRINT N  ! =>  20
READ (9,KEY="select count(*) from price where nr<99 and since='2026-01-02 03:04:05.678901'")N; PRINT N  ! =>  20

! PostgreSQL: when summer time ends, an hour comes twice. Each row of it is read once, and written where it is.
N=40; C=40; IF POS("PostgreSQL"=V$) THEN GOSUB SUMMER
PRINT N,C                                        ! =>  40 40
QUIT
SUMMER: READ (9,KEY="select current_database()")B$; WRITE RECORD (9)"alter database "+B$+" set timezone='Europe/Berlin'"
WRITE RECORD (9)"create table visits(at timestamptz primary key, n integer)"
WRITE RECORD (9)"insert into visits select timestamptz '2024-10-26 23:30:00+00'+i*interval '3 minutes',i from generate_series(1,40) i"
OPEN (2)D$+"visits;KEY=at;UNIQUE"; N=0
SELECT T$,I FROM 2 BEGIN ""
N=N+1; WRITE (2)T$,I+100
NEXT RECORD
READ (9,KEY="select count(*) from visits where n=100+extract(epoch from at-timestamptz '2024-10-26 23:30:00+00')/180")C
RETURN
