! The locks of a killed process are released, and data from WRITE LOCK stays. Until then, others get an error immediately.
! databases: sqlite postgresql mariadb mysql ado
SET_PARAM 'WT'=0
D$=ENV("TEST_TABLES")
OPEN (9)D$+";"; SETERR *PROCEED; WRITE RECORD (9)"create table cust(id varchar(6) primary key, n integer)"
OPEN (1)D$+"cust;KEY=id"; WRITE (1)"A1",1; WRITE (1)"B2",2
SHELL "$VLT_BUILD/vltwin holder & echo $! >pid"
WAIT 0.1; OPEN (2,ERR=*SAME)"held"
EXTRACT (1,KEY="A1",BUSY=TAKEN)I$; PRINT "free",
TAKEN: PRINT "taken"                             ! => taken
EXTRACT (1,KEY="B2")I$,N; PRINT N                ! =>  2
SHELL WAIT "kill -9 $(cat pid); sleep 0.3"
EXTRACT (1,KEY="A1",TIM=30)I$,N; PRINT N         ! =>  7
