! Options of single prefixes: right-aligned numbers, index hints, dates without a time, another login.
! databases: oci
SETERR *PROCEED
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table cust(id varchar(6) primary key, credit decimal(6,2), born date)"
WRITE RECORD (9)"insert into cust values('A1',12.5,'2024-01-15')"
OPEN (1)"[oci]test;cust;KEY=id;KEY=born;AUTO_INDEX=%s_ix%d;RIGHTNUMS"
READ RECORD (1,KEY="A1")R$; PRINT R$             ! => A1Š     12.5Š2024-01-15Š
PRINT KEN(1)  ! => SELECT /*+ INDEX(cust cust_ix0) */ id,credit,born FROM cust WHERE id = 'A1'
A$=KEF(1,KNO=1); PRINT MID(KEN(1),17,40)         ! => SELECT /*+ INDEX(cust cust_ix1) */ id,cr
READ (1,IND=-3)N$,T$,S,D,U; PRINT N$,T$,U,KEN(1,IND=3)  ! => bornD 1id,CHR(6);credit,NUM(6,2);born,DATE
WRITE RECORD (9)"insert into cust(id) values('B2'),('C3')"; READ (1,KNO=0,KEY="B2")
A$=KEP(1,KEY="A1"); E=ERR; READ (1)A$; PRINT E,A$  ! =>  2C3
REMOVE (1,KEY="ZZ"); REMOVE (1,KEY="C3"); PRINT SYSTEM_INFO(207)  ! =>  1

WRITE RECORD (9)"create user tester_a@localhost identified by 'secret'"; WRITE RECORD (9)"grant all on *.* to tester_a@localhost"
OPEN (2)"[odb]test;cust;USER=tester_a;PSWD=secret;UNIQUE;ORLANSET"
SET_PARAM '!9'; OPEN (3)"[odb]test;;"; SET_PARAM '!9'=0; READ (3,KEY="select current_user()")U$; PRINT U$  ! => tester_a@localhost
WRITE RECORD (9)"create user tester_b@localhost identified by 'secret'"; WRITE RECORD (9)"grant select on *.* to tester_b@localhost"
OPEN (5)"[odb]test;;USER=tester_b;PSWD=secret"; READ (5,KEY="select current_user()")U$; PRINT U$  ! => tester_b@localhost

OPEN (4)"[odb];;"; PRINT ERR,POS("Installed drivers"=MSG(-1))>0  ! =>  15 1
