! Keys with letters outside of the character set: programs get "?" for them, but always reach the right row.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED; READ (9,KEY="select version()")V$; C$=""
U$="concat(chr(321),'uk')"; IF V$="" THEN U$="char(321)||'uk'"
IF POS("Maria"=V$) THEN C$=" character set utf8mb4"; U$="_utf8mb4 x'C581756B'"
WRITE RECORD (9)"create table people(name varchar(6), nr integer, note varchar(9), primary key(name,nr))"+C$
FOR I=1 TO 30; WRITE RECORD (9)"insert into people values("+U$+","+STR(I)+",'a')"; NEXT I
WRITE RECORD (9)"insert into people values('?uk',7,'b'),('Ann',1,'a'),('Zoe',1,'a')"

! Forwards and backwards, beyond one page
OPEN (1)D$+"people;KEY=name,nr"; N=0
SELECT N$,I FROM 1 BEGIN ""
N=N+1
NEXT RECORD
PRINT N                                                          ! =>  33
N=0; K$=KEL(1)
BACK: N=N+1; IF N<99 THEN K$=KEP(1,END=FIRST); GOTO BACK
FIRST: PRINT N                                                   ! =>  33

! WRITE and REMOVE change the current record, not the one that looks like it.
CLOSE (1); OPEN (1)D$+"people;KEY=name,nr"
NEXT_ONE: READ (1,END=ALL)N$,I,T$; IF I<>7 OR T$<>"a" THEN GOTO NEXT_ONE
WRITE (1)N$,I,"mine"; EXTRACT (1)N$,I,T$; WRITE (1)N$,I,T$+"!"; TRANSACTION BEGIN; WRITE (1)N$,99,"copy"; TRANSACTION SAVE
ALL: Q$="select count(*) from people where name="+U$; READ (9,KEY=Q$)N; REMOVE (1); READ (9,KEY=Q$)M; PRINT N,M  ! =>  31 30
READ (9,KEY="select max(note) from people where nr=7 and name="+U$)T$; PRINT T$,
READ (9,KEY="select max(note) from people where nr=8 and name="+U$)T$; PRINT T$   ! => minea!
READ (1,KEY="?uk":"7")N$,I,T$; PRINT T$                                              ! => b
