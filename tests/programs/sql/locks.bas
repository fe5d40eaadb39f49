! What one channel holds, another is told of: each has a lock of its own, as another process would.
SETERR *PROCEED; SET_PARAM 'WT'=0
C$="CONNECT={Driver=SQLite3;Database=t.db}"
OPEN (9)"[odb];;"+C$; WRITE RECORD (9)"create table cust(id varchar(6) primary key, n integer)"
OPEN (1)"[odb];cust;KEY=id;"+C$; OPEN (2)"[odb];cust;KEY=id;"+C$
WRITE (1)"A1",1; WRITE (1)"B2",2; WRITE (1)"C3",3

EXTRACT (1,KEY="A1")I$,N; PRINT N                ! =>  1
PRINT KEY(1),; READ (1)I$; PRINT I$              ! => A1A1
EXTRACT (1,KEY="A1")I$,N
EXTRACT (2,KEY="A1")I$; PRINT ERR                ! =>  0
WRITE (2)"A1",5; PRINT ERR                       ! =>  0
EXTRACT (2,KEY="B2")I$,N; PRINT I$,N             ! => B2 2
WRITE (1)"A1",N+5; EXTRACT (2,KEY="A1")I$,N; PRINT N  ! =>  7
REMOVE (1,KEY="A1"); PRINT ERR; WRITE (2)"A1",8  ! =>  0
REMOVE (1,KEY="A1"); READ (2,KEY="A1",DOM=*NEXT)I$; PRINT "still there"
PRINT ERR                                        ! =>  11

! Sole use of a table, in whatever words its database was named
OPEN (3)"[odb];CUST;KEY=id;CONNECT=(Database=./t.db;Driver=SQLite3)"
LOCK (1); PRINT ERR                              ! =>  0
CLOSE (2); CLOSE (3); LOCK (1); READ (1,KEY="ZZ")I$; PRINT ERR  ! =>  11
OPEN (2)"[odb];cust;KEY=id;"+C$; PRINT ERR       ! =>  0
UNLOCK (1); OPEN (2)"[odb];cust;KEY=id;"+C$; READ (2)I$; PRINT I$  ! => B2
ERASE "[odb];cust;"+C$; PRINT ERR                ! =>  0
