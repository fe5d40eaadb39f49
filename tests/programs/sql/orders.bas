! A program for orders prints the same with keyed files and, unchanged, with tables.
! databases: file sqlite postgresql mariadb mysql ado db2 oci
SET_PARAM 'WT'=0,'KF'=1; GOSUB FILES
CUSTOMER=1; STOCK=2; ORDER=3; ITEM=4; OPEN (CUSTOMER)"cust"; OPEN (STOCK)"stock"; OPEN (ORDER)"ord"; OPEN (ITEM)"items"
DIM NOTE$(5000,"n")
WRITE (CUSTOMER)"C1","Miller","",NOTE$; WRITE (CUSTOMER)"C2","Adam","A","short"; WRITE (CUSTOMER)"C3","Smith","B",""
FOR I=1 TO 12; WRITE (STOCK)"S"+STR(I:"00"),"Article "+STR(I),10,I*1.5; NEXT I

! Orders; the last line of one of them isn't available, so the whole order is rolled back.
FOR I=1 TO 8
TRANSACTION BEGIN; NR$="N"+STR(I:"000"); TOTAL=0; MISSING$=""
FOR P=1 TO 3
EXTRACT (STOCK,KEY="S"+STR(MOD(I*5+P*3,12)+1:"00"))S$,N$,Q,PRICE
IF Q<4 THEN MISSING$=N$
WRITE (STOCK)S$,N$,Q-4,PRICE; WRITE (ITEM)NR$,STR(P),S$,4; TOTAL=TOTAL+4*PRICE
NEXT P
DAY$=MID("2026-02-072026-01-31          2026-03-01",MOD(I,4)*10+1,10)
WRITE (ORDER)NR$,"C"+STR(MOD(I,3)+1),STRIP(DAY$),TOTAL
IF MISSING$="" THEN TRANSACTION SAVE ELSE TRANSACTION RESTORE; PRINT NR$," lacks ",MISSING$
NEXT I
! => N007 lacks Article 3
! => N008 lacks Article 8

! One customer's orders, by the first part of the key, newest first
SELECT NR$,C$,DAY$,TOTAL FROM ORDER,KNO=1 BEGIN "C2" END "C2"
PRINT NR$,TOTAL," ",
NEXT RECORD
PRINT                                            ! => N001 144 N004 126
SELECT NR$,C$,DAY$,TOTAL FROM ORDER,KNO=2 BEGIN "2026-12-31" END "2026-01-01"
PRINT NR$,
NEXT RECORD
PRINT                                            ! => N003N004N001N005

! New prices while the loop runs, and an order that is cancelled line by line
SELECT S$,N$,Q,PRICE FROM STOCK BEGIN "S03" END "S06"
WRITE (STOCK)S$,N$,Q,PRICE+1
NEXT RECORD
SELECT NR$,P$,S$,Q FROM ITEM BEGIN "N002" END "N002"
REMOVE (ITEM,KEY=NR$:P$); EXTRACT (STOCK,KEY=S$)S$,N$,Q2,PRICE; WRITE (STOCK)S$,N$,Q2+Q,PRICE
NEXT RECORD
REMOVE (ORDER,KEY="N002"); REMOVE (ORDER,KEY="N099",DOM=UNKNOWN); PRINT "not there",
UNKNOWN: SELECT S$,N$,Q,PRICE FROM STOCK BEGIN ""
PRINT Q,PRICE,",",
NEXT RECORD
PRINT  ! =>  2 1.5, 10 3, 2 5.5, 6 7, 6 8.5, 6 10, 6 10.5, 6 12, 6 13.5, 2 15, 6 16.5, 2 18,

! A form reads other records before it writes, and a customer without a group is found by that.
READ (CUSTOMER,KEY="C1")C$,N$,G$,T$; READ (CUSTOMER,KEY="C2")X$; READ (CUSTOMER,KEY="C9",DOM=FREE)X$
FREE: WRITE (CUSTOMER)C$,"Millers",G$,T$; OPEN (5)"whole"; READ (5,KEY="C1")C$,N$,G$,T$; PRINT N$,LEN(T$),
READ (CUSTOMER,KEY="":"C1",KNO=1)C$,N$; PRINT N$,; READ (CUSTOMER)C$,N$; PRINT N$
! => Millers 5000MillersAdam
END

FILES: D$=ENV("TEST_TABLES"); IF D$<>"" THEN GOTO TABLES
KEYED "cust",[1:1:4],[3:1:2]+[1:1:4],0,-6000; KEYED "stock",[1:1:4],0,-100; KEYED "items",[1:1:4]+[2:1:3],0,-100
KEYED "ord",[1:1:4],[2:1:4]+[1:1:4],[3:1:10:"D"]+[1:1:4],0,-100
KEYED "names",20,0,-300; OPEN (8)"names"; WRITE (8,KEY="whole")"cust"; CLOSE (8); PREFIX FILE "names"
RETURN
TABLES: OPEN (9)D$+";"
WRITE RECORD (9)"create table cust(id varchar(4) primary key, name varchar(12), grp varchar(2) default '' not null, note text)"
WRITE RECORD (9)"create table stock(nr varchar(4) primary key, name varchar(12), qty integer, price decimal(8,2))"
WRITE RECORD (9)"create table ord(nr varchar(4) primary key, cust varchar(4), day varchar(10), total decimal(8,2))"
WRITE RECORD (9)"create table items(ord varchar(4), pos varchar(3), nr varchar(4), qty integer, primary key(ord,pos))"
KEYED "names",20,0,-300; OPEN (8)"names"
WRITE (8,KEY="cust")D$+"cust","KEY=id;KEY=grp,id"; WRITE (8,KEY="whole")D$+"cust","KEY=id;TEXTMAX=6000"
WRITE (8,KEY="stock")D$+"stock","KEY=nr"; WRITE (8,KEY="items")D$+"items","KEY=ord,pos"
WRITE (8,KEY="ord")D$+"ord","KEY=nr;KEY=cust,nr;KEY=day:D,nr"; CLOSE (8); PREFIX FILE "names"
RETURN
