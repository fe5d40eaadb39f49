! LOCK with the server's own locks, which other software respects, too. PostgreSQL simulates SQL Server here.
! databases: ado
SETERR *PROCEED; SET_PARAM 'WT'=0
OPEN (9)"[odb]test;;"
WRITE RECORD (9)"create table cust(id varchar(6) primary key)"
WRITE RECORD (9)"create table lock_names(id bigint primary key, name text)"
WRITE RECORD (9)"create function sp_getapplock(name text, mode text, owner text, patience text, principal text) returns int language plpgsql as $$ declare id bigint := abs(hashtext(name)); begin insert into lock_names values(id, name) on conflict do nothing; if mode='Shared' then return pg_try_advisory_lock_shared(id)::int - 1; end if; return pg_try_advisory_lock(id)::int - 1; end $$"
WRITE RECORD (9)"create function sp_releaseapplock(name text, owner text, principal text) returns int language plpgsql as $$ declare id bigint := abs(hashtext(name)); begin if exists(select from pg_locks where locktype='advisory' and objid::bigint=id and pid=pg_backend_pid() and mode='ExclusiveLock') then return pg_advisory_unlock(id)::int - 1; end if; return pg_advisory_unlock_shared(id)::int - 1; end $$"
WRITE RECORD (9)"create function applock_test(principal text, name text, mode text, owner text) returns int language sql as $$ select (not exists(select from pg_locks where locktype='advisory' and objid::bigint=abs(hashtext(name)) and pid<>pg_backend_pid()))::int $$"
WRITE RECORD (9)"create schema sys"
WRITE RECORD (9)"create view sys.dm_tran_locks as select 'APPLICATION' as resource_type, '0:['||name||']' as resource_description from pg_locks join lock_names on id=objid::bigint where locktype='advisory'"
PRINT MSG(-1)                                    ! =>
T$="[ado];cust;KEY=id;CONNECT={Provider=SQLNCLI;Data Source=test}"

! Two channels here, and one that is another program for the server
OPEN (1)T$; OPEN (2)T$; LOCK (1); PRINT "one",ERR  ! => one 0
CLOSE (2); LOCK (1); WRITE (1)"A1"; PRINT KEF(1)  ! => A1
ERR_3=-1; OPEN (3,BUSY=BUSY3)T$+";UNIQUE"
BUSY3: PRINT "three waits"                       ! => three waits
UNLOCK (1); OPEN (3)T$+";UNIQUE"; READ (3)I$; PRINT I$  ! => A1
LOCK (1,BUSY=BUSY1)
BUSY1: PRINT "one waits"                         ! => one waits
UNLOCK (1); PRINT ERR                            ! =>  14
CLOSE (3); OPEN LOCK (3)T$; PRINT ERR; CLOSE (1); OPEN LOCK (3)T$; READ (3)I$; PRINT I$  ! =>  0
! => A1
