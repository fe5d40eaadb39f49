! SQL statements that begin with WITH can also change tables.
! databases: sqlite postgresql ado
OPEN (9)ENV("TEST_TABLES")+";"; WRITE RECORD (9)"create table t(n integer)"
W$="with s as (select 1 as g union all select 2) "
WRITE RECORD (9)W$+"insert into t select g from s"; READ (9,KEY="select sum(n) from t")S; PRINT S  ! =>  3
WRITE RECORD (9)" "+W$+"delete from t where n in (select g from s where g>1)"
READ (9,KEY=W$+"select sum(g),(select count(*) from t) from s")S,N; PRINT S,N                       ! =>  3 1
