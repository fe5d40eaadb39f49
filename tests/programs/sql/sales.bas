! examples/sales with its stock in a table: eight counters sell at the same time, and no sale is lost.
! databases: sqlite postgresql mariadb mysql
HERE$=MID(PGN,1,POS("/tests/"=PGN)); EXAMPLE$=HERE$+"examples/sales/"
OPEN (9)ENV("TEST_TABLES")+";"
WRITE RECORD (9)"create table stock(nr integer primary key, name varchar(20), in_stock integer, sold integer, remark varchar(10))"
KEYED "names",20,0,-300; OPEN (8)"names"
WRITE (8,KEY="stock")ENV("TEST_TABLES")+"stock","IND=nr;REC=name,in_stock,sold,remark"; CLOSE (8); PREFIX FILE "names"
OPEN (1)"stock"
FOR I=0 TO 9; WRITE (1,IND=I)"Article "+STR(I),1000,0; NEXT I
CLOSE (1); SERIAL "sales"
SHELL WAIT "for i in 1 2 3 4 5 6 7 8; do $VLT_BUILD/vltwin counter -ARG 25 "+EXAMPLE$+" & done; wait"
CALL EXAMPLE$+"audit.bas"
! => Article 0 856 in stock, 144 sold
! => Article 1 832 in stock, 168 sold
! => Article 2 808 in stock, 192 sold
! => Article 3 872 in stock, 128 sold
! => Article 4 936 in stock, 64 sold
! => Article 5 896 in stock, 104 sold
! => Article 6 952 in stock, 48 sold
! => Article 7 928 in stock, 72 sold
! => Article 8 808 in stock, 192 sold
! => Article 9 832 in stock, 168 sold
