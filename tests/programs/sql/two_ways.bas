! One table through two prefixes: a program that finds it locked gets an error, also after earlier errors.
! databases: sqlite
SETERR *PROCEED; SET_PARAM 'WT'=0
OPEN (9)"[odb]test;"; WRITE RECORD (9)"create table t(id integer primary key, q integer)"
OPEN (1)"[odb]test;t;KEY=id"; OPEN (2)"[ado]test;t;KEY=id"; WRITE (1)1,1
TRANSACTION BEGIN; WRITE (1)1,5; READ (77)X$; WRITE (2)1,7; PRINT ERR  ! =>  0
TRANSACTION SAVE; WRITE (2)1,7; READ (1,KEY="1")I,Q; PRINT Q           ! =>  7

! A program that has read only the first rows of a result doesn't prevent others from writing. Its result stays the same.
WRITE RECORD (9)"with recursive n(i) as (select 2 union all select i+1 from n where i<3000) insert into t select i,i from n"
WRITE RECORD (9)"select id,q*2 from t order by id"; READ (9)I,Q
WRITE (2)5000,1; READ (2,KEY="5000")I; PRINT I                         ! =>  5000
N=1
MORE: READ (9,END=ALL)I,Q; N=N+1; GOTO MORE
ALL: PRINT N                                                           ! =>  3000

! A wrong path creates no empty database, and the message contains it.
OPEN (3)"[odb];t;KEY=id;CONNECT={Driver=SQLite3;Database=shpo.db}"; PRINT ERR,POS("shpo.db"=MSG(-1))>0,; OPEN (4)"shpo.db"; PRINT ERR  ! =>  12 1 12
