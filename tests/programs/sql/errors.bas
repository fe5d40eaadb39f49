! Errors have the database's own message, and never contain a password.
! databases: postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)"[odb]test;;"; SETERR *PROCEED; WRITE RECORD (9)"create table cust(id varchar(6) primary key, n integer not null)"
DEF FNT(W$)=ERR*(POS(W$=MSG(-1))>0)
OPEN (1)D$+"cust;KEY=nocolumn"; PRINT FNT("nocolumn")  ! =>  80
OPEN (1)D$+"cust;KEY=id;REC=id,nofield"; PRINT FNT("nofield")  ! =>  23
OPEN (1)D$+"notable;KEY=id"; PRINT FNT("notable")  ! =>  12
OPEN (2)D$+"cust"; READ (2,KEY="1"); PRINT FNT("key is KEY=id")  ! =>  13
OPEN (8)D$+";"; WRITE RECORD (8)"selekt 1"; PRINT FNT("selekt")  ! =>  15
OPEN (1)D$+"cust;KEY=id;USER=nobody;PSWD=topsecret"; PRINT ERR,POS("topsecret"=MSG(-1))  ! =>  15 0
