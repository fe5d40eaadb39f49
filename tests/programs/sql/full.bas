! If the database is full, the whole transaction is rolled back, including later statements.
! databases: sqlite
OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table notes(nr integer primary key, note text)"; WRITE RECORD (9)"pragma max_page_count=30"
OPEN (1)"[odb]test;notes;KEY=nr"; WRITE (1)1,"first"
TRANSACTION BEGIN; WRITE (1)2,"second"
WRITE (1,ERR=FULL)3,DIM(200000,"x")
FULL: PRINT MSG(-1)                              ! => HY000: [SQLite]database or disk is full (13)
WRITE (1,ERR=LOST)4,"fourth"
LOST: PRINT ERR                                  ! =>  15
SETERR GONE; TRANSACTION SAVE
GONE: SETERR 0; PRINT ERR,NUM(KEL(1))            ! =>  15 1

! Without a transaction, the reason is reported, too.
WRITE (1,ERR=AGAIN)3,DIM(200000,"x")
AGAIN: PRINT MSG(-1)                             ! => HY000: [SQLite]database or disk is full (13)
WRITE (1)5,"fifth"; PRINT NUM(KEL(1))            ! =>  5
