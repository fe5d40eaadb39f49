! Amounts stay the same with any decimal separator, also if '!D' changes while the table is open.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); PRECISION 4; SET_PARAM 'DP'=44,'TH'=46; OPEN (9)D$+";"
WRITE RECORD (9)"create table art(code varchar(6) primary key, name varchar(20), price decimal(18,4))"
OPEN (1)D$+"art;KEY=code;KEY=price,code"; WRITE (1)"A1","1.50 m",1.75; WRITE (1)"B2","1,5 kg",-99999999.1234
FOR I=0 TO 7
ON=MOD(I,2); GOSUB SWITCH; READ RECORD (1,KEY="A1",KNO=0)R$; READ (1,KEY="A1",KNO=0)A$,N$,P; K$=KEC(1,KNO=1)
ON=MOD(INT(I/2),2); GOSUB SWITCH; WRITE RECORD (1)R$; READ (1,KEY=K$,KNO=1)A$,N$,Q; WRITE (1)A$,N$,P+1
ON=INT(I/4); GOSUB SWITCH; READ (9,KEY="select price,name,sum(price) from art where code='A1' group by price,name")T,M$,U
IF P<>I+1.75 OR Q<>P OR T<>P+1 OR U<>T OR M$<>"1.50 m" THEN PRINT I,P,Q,T,U,M$
NEXT I
READ (1,KEY="A1",KNO=0)A$,N$,P$; READ (1,KEY="B2",KNO=0)A$,M$,Q$; PRINT P$," ",NUM(P$)," ",M$," ",Q$  ! => 9,75  9,75 1,5 kg -99999999,1234
SELECT A$,N$,P FROM 1,KNO=1 BEGIN "" WHERE P<1.5
PRINT A$,P                                       ! => B2-99999999,1234
NEXT RECORD
OPEN (2)D$+"art;KEY=code"; READ (2,KEY="A1"); PRINT PRICE                               ! =>  9,75
WRITE RECORD (9)"create view sums as select code,sum(price) as total from art group by code"
OPEN (3)D$+"sums;KEY=code"; READ (3,KEY="A1")A$,T; PRINT T; CLOSE (3)                    ! =>  9,75
WRITE RECORD (9)"create table copied as select sum(price) as total,max(name) as name from art where code='A1'"
READ (9,KEY="select total,name from copied")T,N$; PRINT T,N$                            ! =>  9,751.50 m
WRITE (1,ERR=*NEXT)"F6","",123456789012345; PRINT "kept"
PRINT ERR                                        ! =>  15

! A value that was read before is accepted as it is; one that isn't a number in this country is refused.
ON=0; GOSUB SWITCH; READ (1,KEY="B2",KNO=0)A$,N$,P$; ON=1; GOSUB SWITCH; WRITE (1)"C3",N$,P$; READ (1,KEY="C3",KNO=0)A$,N$,P; PRINT P  ! => -99999999,1234
READ (1,KEY="A1",KNO=0)A$,N$,P$; ON=0; GOSUB SWITCH; WRITE (1,ERR=REFUSED)"D4",N$,P$
REFUSED: PRINT ERR                               ! =>  26

! A column returns all digits, or refuses the value.
P$="12345678901234.5678"; WRITE (1,ERR=TOO_LONG)"E5","",P$; READ (1,KEY="E5",KNO=0)A$,N$,Q$; IF P$=Q$ THEN PRINT "whole"; END
TOO_LONG: IF ERR=15 THEN PRINT "whole"           ! => whole
END
SWITCH: IF ON THEN SET_PARAM '!D' ELSE SET_PARAM -'!D'
RETURN
