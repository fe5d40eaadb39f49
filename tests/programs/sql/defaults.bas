! A server that isn't in strict mode stores no other amounts than those that were written, and changes are committed.
! databases: mariadb mysql
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"
WRITE RECORD (9)"create table r(id varchar(6) primary key, total decimal(7,2), n smallint, x integer not null, s varchar(5) not null)"
OPEN (1)D$+"r;KEY=id;REC=id,total,n"
WRITE (1,ERR=*NEXT)"R1",123456.78,1; PRINT "kept"
WRITE (1,ERR=*NEXT)"R1",1,70000; PRINT "kept"
! Columns that REC= omits, and that need a value
WRITE (1)"R2",12.5,7; WRITE (1)"R3",1,1; CLOSE (1)
SHELL WAIT "$VLT_BUILD/vltwin other"             ! =>  12.5 7 02
