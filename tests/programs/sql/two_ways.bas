! One file by two ways: who finds it busy is told so, whatever went wrong before.
! databases: sqlite
SETERR *PROCEED; SET_PARAM 'WT'=0
OPEN (9)"[odb]test;"; WRITE RECORD (9)"create table t(id integer primary key, q integer)"
OPEN (1)"[odb]test;t;KEY=id"; OPEN (2)"[ado]test;t;KEY=id"; WRITE (1)1,1
TRANSACTION BEGIN; WRITE (1)1,5; READ (77)X$; WRITE (2)1,7; PRINT ERR  ! =>  0
TRANSACTION SAVE; WRITE (2)1,7; READ (1,KEY="1")I,Q; PRINT Q           ! =>  7
