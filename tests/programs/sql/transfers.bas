! Six processes transfer money between the same few accounts, with transactions and with single records: none is lost.
! databases: sqlite postgresql mariadb mysql
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; WRITE RECORD (9)"create table accounts(nr integer primary key, money integer)"
OPEN (1)D$+"accounts;KEY=nr"; FOR I=0 TO 5; WRITE (1)I,1000; NEXT I
SHELL WAIT "for i in 1 2 3 4 5 6; do $VLT_BUILD/vltwin clerk -ARG '"+D$+"' $i & done; wait"
SELECT I,M FROM 1 BEGIN ""
S=S+M
NEXT RECORD
PRINT S                                          ! => ****** 6000
