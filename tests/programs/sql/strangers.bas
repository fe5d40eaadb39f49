! Random operations on a table with the types of other software. After each step, a model checks the whole table: values
! that the program hasn't changed are the same, byte for byte.
! databases: sqlite postgresql mariadb mysql
X=INT(NUM(ENV("SEED"),ERR=*NEXT)); IF X=0 THEN X=7
D$=ENV("TEST_TABLES"); OPEN (9)D$+";;TEXTMAX=60000"; V$=""; READ (9,KEY="select version()",ERR=*NEXT)V$
Q$=$22$; PHOTO$="x'89504E470D0A1A0A8A0D'"; SIX$="(6)"; UID$="'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'"
IF POS("PostgreSQL"=V$) THEN GOSUB POSTGRES ELSE IF V$="" THEN GOSUB SQLITE ELSE GOSUB MARIA
TABLE$=Q$+"Order Items"+Q$; TO$=Q$+"to"+Q$; OK$=Q$+"Is Ok"+Q$; COLUMNS$="name,price,maker,since,qty,gross,note,photo,"+TO$+",at,"+OK$+",uid,"+NAMES$+","
WRITE RECORD (9)"create table makers(id integer primary key)"; WRITE RECORD (9)"insert into makers values(1)"
WRITE RECORD (9)"create table "+TABLE$+"(id "+NR$+",name varchar(20),price decimal(10,2),maker integer references makers(id),since date not null default '2020-02-29',qty integer,gross integer generated always as (qty*2) stored,note text,photo "+BYTES$+","+TO$+" integer,at timestamp"+SIX$+" null,"+OK$+" "+FLAG$+",uid uuid,"+OTHERS$+")"
FOR I=1 TO 6
PRICE$=MID("null1.50null0.00null7.25",(I-1)*4+1,4); QTY$=MID("null   5null   0null   7",(I-1)*4+1,4)
WRITE RECORD (9)"insert into "+TABLE$+"(name,price,qty,note,photo,at,"+OK$+",uid,"+NAMES$+") values('n"+STR(I)+"',"+PRICE$+","+QTY$+",'"+DIM(I*I*170,"long text.")+"',"+PHOTO$+",'2024-01-15 10:20:30.123456',"+TRUE$+","+UID$+","+VALUES$+")"
NEXT I
SELECT$="select id"; LIST$=COLUMNS$
EACH: P=POS(","=LIST$); C$=LIST$(1,P-1); LIST$=LIST$(P+1); SELECT$=SELECT$+","+REPLACE(TEXT$,"?",C$); IF LIST$<>"" GOTO EACH

OPEN (1)D$+"Order Items;KEY=id"; OPEN (2)D$+"Order Items;KEY=id;REC=id,photo:B30,name"
OPEN (3)D$+"Order Items;KEY=id;REC=id,name,note,photo,at"; OPEN (4)D$+"Order Items;KEY=qty,id;REC=id,qty,name"
SERIAL "steps"; OPEN LOCK (7)"steps"; PRINT (7)"columns ",COLUMNS$; STEP$="start"; GOSUB SHOW
FOR I=1 TO 120
GOSUB RANDOM; OP=MOD(R,20); GOSUB RANDOM; READ (1,RNO=MOD(R,NUM(FIN(1,"NUMREC")))+1); NR=ID; GOSUB RANDOM; VALUE=MOD(R,4)*2.5; T$="t"+STR(R); STEP$="keep"; IF NUM(FIN(1,"NUMREC"))<4 THEN OP=11
ON OP GOSUB BACK,NAMED,PRICED,COUNTED,LONGER,OTHER,BLIND,PICTURE,HELD,DROP,ADD,ADD,COPY,TWO,LISTED,BY_QTY,DROP_BY_QTY,UNDONE,CORRECTED,CLEARED
GOSUB SHOW
NEXT I
CLOSE (7); SHELL WAIT "python3 model.py"         ! => as the model says
QUIT

RANDOM: X=MOD(X*7621+1,32768); R=INT(X/7); RETURN
SHOW: PRINT (7)STEP$; READ RECORD (9,KEY=SELECT$+" from "+TABLE$+" order by id")R$
ROW: PRINT (7)"row ",REPLACE(R$,SEP," "); READ RECORD (9,END=SHOWN)R$; GOTO ROW
SHOWN: RETURN
BACK: WRITE (1); RETURN
NAMED: NAME$=T$; WRITE (1); STEP$="set "+STR(NR)+" name "+T$; RETURN
PRICED: PRICE=VALUE; WRITE (1); STEP$="set "+STR(NR)+" price "+STR(VALUE); RETURN
COUNTED: QTY=INT(VALUE); WRITE (1); STEP$="set "+STR(NR)+" qty "+STR(QTY); RETURN
LONGER: NOTE$=NOTE$+T$; STEP$="add "+STR(NR)+" note "+T$; WRITE (1,ERR=REFUSED); RETURN
REFUSED: STEP$="refuse"+STEP$(4); RETURN
OTHER: READ RECORD (1,KEY="3",DOM=*NEXT)R$
PRICE=VALUE; WRITE (1); STEP$="set "+STR(NR)+" price "+STR(VALUE); RETURN
BLIND: WRITE (1)NR,T$; STEP$="set "+STR(NR)+" name "+T$; RETURN
PICTURE: READ (2,KEY=STR(NR)); PHOTO$=$8A00$+T$; WRITE (2); STEP$="set "+STR(NR)+" photo "+$8A00$+T$; RETURN
HELD: EXTRACT (1,KEY=STR(NR)); NAME$=T$; WRITE (1); STEP$="set "+STR(NR)+" name "+T$; RETURN
DROP: REMOVE (1); STEP$="drop "+STR(NR); RETURN
COPY: READ (3,KEY=STR(NR)); ID=0; WRITE (3); STEP$="copy "+STR(NUM(KEC(3)))+" "+STR(NR); RETURN
TWO: WRITE (3)NR,T$; STEP$="set "+STR(NR)+" name "+T$; GOSUB SHOW
PRICE=PRICE+1; WRITE (1); STEP$="set "+STR(NR)+" price "+STR(PRICE); RETURN
LISTED: WRITE (2)NR,$8A07$+T$; STEP$="set "+STR(NR)+" photo "+$8A07$+T$; RETURN
BY_QTY: GOSUB ANY; EXTRACT (4,KEY=KEC(4)); NAME$=T$; WRITE (4); STEP$="set "+STR(ID)+" name "+T$; RETURN
DROP_BY_QTY: GOSUB ANY; REMOVE (4,KEY=KEC(4)); STEP$="drop "+STR(ID); RETURN
ANY: READ (4,RNO=MOD(R,NUM(FIN(1,"NUMREC")))+1); RETURN
UNDONE: TRANSACTION BEGIN; PRICE=PRICE+1; WRITE (1); TRANSACTION RESTORE; GOSUB SHOW
WRITE (1); STEP$="set "+STR(NR)+" price "+STR(PRICE); RETURN
CORRECTED: GOSUB ADD; GOSUB SHOW; NR=NUM(KEC(1)); WRITE (1)NR,"x"+T$,VALUE,1,""; STEP$="set "+STR(NR)+" name x"+T$; RETURN
CLEARED: SINCE$=""; WRITE (1,ERR=*RETURN); STEP$="clears silently"; RETURN
ADD: WRITE (1)0,T$,VALUE,1,""; STEP$="new "+STR(NUM(KEC(1)))+" "+T$+" "+STR(VALUE); RETURN

SQLITE: NR$="integer primary key autoincrement"; BYTES$="blob"; FLAG$="boolean"; TRUE$="1"; TEXT$="case when ? is null then '-' else hex(?) end"
OTHERS$="kind string,tags json,took,born date"; NAMES$="kind,tags,took,born"; VALUES$="'new','[1, 2]',2.50,'2020-02-29'"; RETURN
POSTGRES: NR$="integer primary key default next_item()"; WRITE RECORD (9)"create sequence items"
WRITE RECORD (9)"create function next_item() returns integer language sql as 'select nextval(''items'')::integer'"
BYTES$="bytea"; PHOTO$="decode('89504E470D0A1A0A8A0D','hex')"; FLAG$="boolean"; TRUE$="true"
WRITE RECORD (9)"set bytea_output=hex"; WRITE RECORD (9)"create type kinds as enum('new','old')"; TEXT$="coalesce(encode(convert_to(?::text,'UTF8'),'hex'),'-')"
OTHERS$="kind kinds,tags text[],took interval,bits bit(12),born date"; NAMES$="kind,tags,took,bits,born"; VALUES$="'new','{a,""b c""}','1 day 02:03:04.5',b'101010101010','infinity'"; RETURN
MARIA: NR$="integer primary key default nextval(items)"; WRITE RECORD (9)"create sequence items"; BYTES$="blob"; FLAG$="bit(1)"; TRUE$="b'1'"; Q$="`"; TEXT$="ifnull(hex(concat(?,'')),'-')"
OTHERS$="kind enum('new','old'),tags set('a','b'),took time(3),bits bit(12),born year"; NAMES$="kind,tags,took,bits,born"; VALUES$="'new','a,b','101:02:03.5',b'101010101010',1999"; RETURN
