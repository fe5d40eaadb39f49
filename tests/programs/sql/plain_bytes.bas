! Binary columns may begin with any byte. REMOVE deletes the row that was written.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; SETERR *PROCEED; READ (9,KEY="select version()")V$
B$="varbinary(4)"; IF POS("PostgreSQL"=V$) THEN B$="bytea"
WRITE RECORD (9)"create table scans(code "+B$+" not null primary key, picture "+B$+")"
WRITE RECORD (9)"insert into scans values('AB','old')"
OPEN (1)D$+"scans;KEY=code;REC=code:4,picture:4"; WRITE (1)$00FF4142$,$00FF4344$; PRINT HEX(KEC(1))  ! => 00FF4142
READ (1,KEY=$00FF4142$)C$,P$; PRINT HEX(P$)                                                          ! => 00FF4344
WRITE (1)C$,$00FF4545$; REMOVE (1); READ (9,KEY="select picture from scans")P$; PRINT P$             ! => old
