! Keys of dates and numbers in a keyed file and in a table: both return the same records for a month or a year, forwards
! and backwards, and after a READ that finds nothing.
! databases: sqlite postgresql mariadb mysql
D$=ENV("TEST_TABLES"); X=INT(NUM(ENV("SEED"),ERR=*NEXT)); IF X=0 THEN X=5
OPEN (9)D$+";"; AT$="timestamp"; V$=""; READ (9,KEY="select version()",ERR=*NEXT)V$
IF POS("Maria"=V$) THEN AT$="datetime"
KEYED "sales",[1:1:4],[2:1:10]+[3:1:2]+[1:1:4],[3:1:2]+[2:1:10:"D"]+[1:1:4],[2:1:10:"D"]+[1:1:4],[4:1:2]+[2:1:10]+[1:1:4],0,-60; OPEN (1)"sales"
WRITE RECORD (9)"create table sales(id integer primary key, sold date not null, shop integer not null, region varchar(2) not null, at "+AT$+")"
OPEN (2)D$+"sales;KEY=id;KEY=sold,shop,id;KEY=shop,sold:D,id;KEY=sold:D,id;KEY=region,sold,id;KEY=at;KEY=at:D;REC=id:4,sold,shop:2,region,at"
FOR I=1 TO 40
GOSUB NUMBERS; WRITE (1,DOM=*NEXT)ID$,T$,SHOP$,REGION$; WRITE (2)ID$,T$,SHOP$,REGION$,T$+" 17:30:00"
NEXT I
DIM R$[1:2]
FOR I=1 TO 200
K=MOD(I,5); GOSUB KEYTEXT; A$=K$; GOSUB KEYTEXT; B$=K$; IF (K=1 OR K=4) AND POS($FF$=B$)=0 THEN B$=B$+$FF$
GOSUB RANDOM; OP=MOD(R,3)
FOR C=1 TO 2; ON OP GOSUB RANGE,AFTER,BEFORE; NEXT C
IF R$[1]<>R$[2] THEN PRINT "step ",I,OP," key ",K," ",A$," ",B$,": file ",R$[1],", table ",R$[2]; PRINT KEN(2); QUIT
NEXT I
PRINT "same"  ! => same

! A timestamp begins with its day, and a number finds only its own rows.
READ (2,KEY=KEF(2,KNO=0),KNO=0)I$,T$,SHOP$; R$[1]=""; R$[2]=""
SELECT I$,S$ FROM 2,KNO=5 BEGIN T$ END T$+$FF$
R$[1]=R$[1]+I$+" "; N=N+1; IF S$<>T$ THEN PRINT S$
NEXT RECORD
SELECT I$,S$ FROM 2,KNO=6 BEGIN T$ END T$
N=N-1
NEXT RECORD
PRINT N,
SELECT I$,S$ FROM 2,KNO=1 BEGIN T$ END T$
R$[2]=R$[2]+I$+" "
NEXT RECORD
PRINT LEN(R$[1])=LEN(R$[2]),LEN(R$[1])>0,; N=0  ! =>  0 1 1 0
SELECT I$,S$,S FROM 2,KNO=2 BEGIN "1" END "1"+$FF$
IF S<>1 THEN N=N+1
NEXT RECORD
PRINT N
QUIT

RANGE: R$[C]=""
SELECT I$ FROM C,KNO=K BEGIN A$ END B$
R$[C]=R$[C]+STR(NUM(I$))+" "
NEXT RECORD
RETURN
AFTER: READ (C,KEY=A$,KNO=K,DOM=*NEXT)
R$[C]="end"; READ (C,KNO=K,END=*RETURN)I$
R$[C]=STR(NUM(I$)); RETURN
BEFORE: READ (C,KEY=A$,KNO=K,DOM=*NEXT)
R$[C]=KEP(C,END=*NEXT); RETURN
KEYTEXT: GOSUB NUMBERS; GOSUB RANDOM; L=MOD(R,6); F$=MID($FF$,1,MOD(INT(R/6),2)); PART$=T$
IF L=0 THEN PART$=T$(1,4) ELSE IF L=1 THEN PART$=T$(1,7)
ON K GOTO BY_ID,BY_DAY,BY_SHOP,BACK,BY_REGION
BY_ID: K$=ID$; RETURN
BY_DAY: K$=PART$+F$; RETURN
BY_SHOP: K$=SHOP$; IF L>1 THEN K$=SHOP$+PART$+F$
RETURN
BACK: K$=PART$; RETURN
BY_REGION: K$=REGION$+PART$+F$; IF L>3 THEN K$=MID(REGION$,1,1)+F$
RETURN
NUMBERS: GOSUB RANDOM; ID$=STR(MOD(R,200)+1:"0000"); GOSUB RANDOM; SHOP$=STR(MOD(R,12)+1:"00"); GOSUB RANDOM; REGION$=MID("NNESNWWA",MOD(R,4)*2+1,2)
GOSUB RANDOM; T$=MID("2023-122024-012024-022024-032025-01",MOD(R,5)*7+1,7); GOSUB RANDOM; T$=T$+"-"+STR(MOD(R,28)+1:"00"); RETURN
RANDOM: X=MOD(X*7621+1,32768); R=INT(X/7); RETURN
