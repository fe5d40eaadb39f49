! A web service that takes orders as JSON. Its port can stand behind -ARG; Ctrl+C ends it.
!   curl --json '{"article":"NUT","number":5}' http://localhost:8080/orders
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
EOL$=$0D0A$
KEYED "orders",[1:1:6:"+"],0,-300,ERR=*NEXT  ! the orders count by themselves
OPEN (1)"orders"
SERIAL "request.json",ERR=*NEXT
OPEN (2)"[tcp];"+PORT$+";BINDTO=127.0.0.1"   ! without BINDTO= from other machines, too
PRINT "Orders are taken at port ",PORT$

! What has come of each client's request, by his socket. It comes in any pieces.
DIM SOFAR$[100000]
NEXT_PIECE:
READ RECORD (2,SIZ=8192,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
IF PIECE$="" THEN SOFAR$[CLIENT]=""; GOTO NEXT_PIECE
ALL$=SOFAR$[CLIENT]+PIECE$; SOFAR$[CLIENT]=ALL$
IF LEN(ALL$)>20000 THEN GOTO HANG_UP
HEAD_END=POS(EOL$+EOL$=ALL$)
IF HEAD_END=0 THEN GOTO NEXT_PIECE
HEAD$=ALL$(1,HEAD_END+1),BODY$=MID(ALL$,HEAD_END+4),LENGTH=0
P=POS("CONTENT-LENGTH:"=UPPER(HEAD$))
IF P>0 THEN LENGTH$=HEAD$(P+15); LENGTH=NUM(LENGTH$(1,POS(EOL$=LENGTH$)-1),ERR=HANG_UP)
IF LEN(BODY$)<LENGTH THEN GOTO NEXT_PIECE
SOFAR$[CLIENT]=""
IF POS("POST /orders "=HEAD$)=1 THEN GOSUB TAKE ELSE STATUS$="404 Not Found",ANSWER$="{""error"":""no such page""}"
HEAD$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: application/json"+EOL$+"Connection: close"
WRITE RECORD (2,ERR=NEXT_PIECE)HEAD$+EOL$+"Content-Length: "+STR(LEN(ANSWER$))+EOL$+EOL$+ANSWER$
HANG_UP:
SOFAR$[CLIENT]=""; REMOVE (2); GOTO NEXT_PIECE

! jq takes the values out, one a line. The first line is ours: a stranger's text never begins a file that OPEN reads.
TAKE:
STATUS$="400 Bad Request",ANSWER$="{""error"":""article and number are needed""}"
OPEN PURGE (3)"request.json"; WRITE RECORD (3)BODY$; CLOSE (3)
VALUES$="jq -r '""order"",.article,.number' request.json 2>/dev/null"
SHELL WAIT VALUES$+" | iconv -c -f UTF-8 -t WINDOWS-1252//TRANSLIT | tr '\212' S >values.txt"
OPEN (3)"values.txt"
READ (3,END=REFUSED)*
READ (3,END=REFUSED)ARTICLE$
READ (3,END=REFUSED)NUMBER$
NUMBER=NUM(NUMBER$,ERR=REFUSED)
IF ARTICLE$="" OR ARTICLE$="null" OR LEN(ARTICLE$)>100 OR NUMBER<=0 THEN GOTO REFUSED
WRITE (1)"",ARTICLE$,NUMBER
STATUS$="201 Created",ANSWER$="{""order"":"+STR(NUM(KEC(1)))+"}"
REFUSED:
CLOSE (3)
RETURN
