! A transaction over a keyed file and a table is saved in both or in neither, whenever the server closes the connection,
! and also if the database refuses the commit.
! databases: postgresql mariadb mysql ado
SET_PARAM 'WT'=0,'KF'=1
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED
WRITE RECORD (9)"create table cust(id varchar(2) primary key, n integer)"
WRITE RECORD (9)"create table line(nr integer primary key, id varchar(2) references cust deferrable initially deferred)"
CLOSE (9); KEYED "cust",[1:1:2],0,-50; OPEN (1)"cust"; WRITE (1)"A",1
OPEN (8)"[odb]test;;UNIQUE"
READ (8,KEY="select version()")V$; MARIA=POS("Maria"=V$)>0
KILL$="select pg_terminate_backend(pid) from pg_stat_activity where pid<>pg_backend_pid() and usename='tester' and datname=current_database()"
IF MARIA THEN KILL$="select id from information_schema.processlist where id<>connection_id() and db=database()"
OPEN (2)D$+"cust;KEY=id"; WRITE (2)"A",1; CLOSE (2)
FOR STEP_NR=0 TO 5
OPEN (2)D$+"cust;KEY=id"; OPEN (3)D$+"line;KEY=nr"
IF STEP_NR=1 THEN GOSUB KILL
TRANSACTION BEGIN; IF STEP_NR=2 THEN GOSUB KILL
WRITE (1)"A",STEP_NR+2; IF STEP_NR=3 THEN GOSUB KILL
WRITE (2)"A",STEP_NR+2; IF STEP_NR=4 THEN GOSUB KILL
IF STEP_NR=5 AND MARIA THEN GOSUB KILL
IF STEP_NR=5 AND NOT(MARIA) THEN WRITE (3)1,"ZZ"
TRANSACTION SAVE
IF STEP_NR=0 THEN PRINT "kept",
TRANSACTION READ T; TRANSACTION RESTORE; CLOSE (2); CLOSE (3)
OPEN (2)D$+"cust;KEY=id"; READ (1,KEY="A")I$,N; READ (2,KEY="A")I$,M; PRINT T,N,M,",",; CLOSE (2)
NEXT STEP_NR
PRINT                                            ! => kept 0 2 2, 0 2 2, 0 2 2, 0 2 2, 0 2 2, 0 2 2,
END
KILL: WRITE RECORD (8)KILL$; IDS$=""
IDS: READ (8,END=EACH)ID$; IDS$=IDS$+ID$+","; GOTO IDS
EACH: IF MARIA=0 OR IDS$="" THEN RETURN
WRITE RECORD (8)"kill "+IDS$(1,POS(","=IDS$)-1); IDS$=IDS$(POS(","=IDS$)+1); GOTO EACH
