! If the server closes the connection, the program gets an error with its message. OPEN connects again.
! databases: postgresql ado
SETERR *PROCEED; D$=ENV("TEST_TABLES")
OPEN (9)D$+";"; WRITE RECORD (9)"create table cust(id varchar(6) primary key)"
OPEN (1)D$+"cust;KEY=id"; WRITE (1)"A1"
OPEN (8)D$+";UNIQUE"
WRITE RECORD (8)"select pg_terminate_backend(pid) from pg_stat_activity where pid<>pg_backend_pid() and usename='tester' and datname=current_database()"
READ (1,KEY="A1")I$; PRINT ERR,MSG(-1)<>""       ! =>  15 1
CLOSE (1); CLOSE (9)
OPEN (1)D$+"cust;KEY=id"; READ (1,KEY="A1")I$; PRINT I$  ! => A1

! Channels that have locked a record share the connection for locks.
FOR I=2 TO 6; OPEN (I)D$+"cust;KEY=id"; EXTRACT (I,KEY="A1")I$; READ (I,KEY="A1")I$; NEXT I
READ (8,KEY="select count(*) from pg_stat_activity where pid<>pg_backend_pid() and usename='tester' and datname=current_database()")N; PRINT N  ! =>  2
FOR I=2 TO 6; CLOSE (I); NEXT I

! The program may notice the lost connection only at the next OPEN.
CLOSE (1)
WRITE RECORD (8)"select pg_terminate_backend(pid) from pg_stat_activity where pid<>pg_backend_pid() and usename='tester' and datname=current_database()"
OPEN (1)D$+"cust;KEY=id"; READ (1,KEY="A1")I$; PRINT I$  ! => A1

! A lost connection with a locked record: others can be read, and this one can be locked again.
EXTRACT (1,KEY="A1")I$
WRITE RECORD (8)"select pg_terminate_backend(pid) from pg_stat_activity where state='idle in transaction' and datname=current_database()"
WAIT .2; READ (77)X$; READ (1,KEY="A1")I$; PRINT ERR; EXTRACT (1,KEY="A1")I$; WRITE (1)I$; PRINT ERR  ! =>  14
! =>  14
