! New rows through views get the keys and defaults of the table, whatever names the view gives to columns and tables.
! databases: postgresql mariadb mysql
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"; V$=""; READ (9,KEY="select version()")V$
NR$="serial"; IF POS("Maria"=V$) THEN NR$="integer auto_increment"
WRITE RECORD (9)"create sequence numbers"; NEXT$="nextval('numbers')"; IF POS("Maria"=V$) THEN NEXT$="nextval(numbers)"
WRITE RECORD (9)"create table members(id "+NR$+" primary key, name varchar(20), since timestamp not null default current_timestamp)"
WRITE RECORD (9)"create table tickets(id integer default "+NEXT$+" primary key, name varchar(20), since timestamp not null default current_timestamp)"
FOR I=1 TO 2; T$=MID("memberstickets",I*7-6,7)
WRITE RECORD (9)"create view "+T$+"_1 as select m.name as id, m.id as nr, m.since as entry from "+T$+" m where m.id>0"
WRITE RECORD (9)"create view "+T$+"_2 as select nr as code, id as title, entry from "+T$+"_1"
IF POS("Maria"=V$)=0 THEN WRITE RECORD (9)"alter view "+T$+"_1 rename column nr to ""No."""
OPEN (I)D$+T$+"_2;KEY=code"
WRITE (I)0,"Miller",""; NR=NUM(KEC(I)); WRITE (I)NR,"Mueller",""; WRITE (I)0,"Smith",""; PRINT NR,NUM(KEC(I)),FIN(I,"NUMREC")  ! =>  1 22
NEXT I                                           ! =>  1 22
SELECT NR,N$,S$ FROM 2 BEGIN ""
PRINT NR,N$,LEN(S$)>=10,                         ! =>  1Mueller 1 2Smith 1
NEXT RECORD
PRINT
