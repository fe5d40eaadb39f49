! A web service that takes orders as JSON. Its port can stand behind -ARG; Ctrl+C ends it.
!   curl --json '{"article":"NUT","number":5}' http://localhost:8080/orders
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
EOL$=$0D0A$; PRECISION 3             ! orders of 0.125, too
KEYED "web_orders",[1:1:6:"+"],0,-300,ERR=*NEXT  ! the orders count by themselves
OPEN (1)"web_orders"
OWN$="order."+STR(SYSTEM_INFO(89)); SERIAL OWN$,ERR=*NEXT  ! a file that no other program uses
OPEN (2)"[tcp];"+PORT$+";BINDTO=127.0.0.1"   ! without BINDTO= from other machines, too
PRINT "Orders are taken at port ",PORT$

! What has come of each client's request, by his socket. It comes in any pieces.
MOST_CLIENTS=100000; DIM SOFAR$[MOST_CLIENTS]
NEXT_PIECE:
SETERR 0                             ! an error at the port ends the service
READ RECORD (2,SIZ=8192,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
SETERR FAILED                        ! any other one ends only the request
IF CLIENT>MOST_CLIENTS THEN REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE
IF PIECE$="" THEN SOFAR$[CLIENT]=""; GOTO NEXT_PIECE
ALL$=SOFAR$[CLIENT]+PIECE$; SOFAR$[CLIENT]=ALL$
HEAD_END=POS(EOL$+EOL$=ALL$)
IF HEAD_END=0 THEN IF LEN(ALL$)<8000 THEN GOTO NEXT_PIECE ELSE GOTO HANG_UP
HEAD$=ALL$(1,HEAD_END+1),BODY$=MID(ALL$,HEAD_END+4),LENGTH=0
LENGTH$=FNHEADER$("Content-Length"),LENGTH=NUM("0"+LENGTH$,ERR=HANG_UP)
STATUS$="413 Content Too Large",ANSWER$="{""error"":""the order is too long""}"
IF LENGTH>20000 THEN GOTO ANSWER
IF LEN(BODY$)<LENGTH THEN GOTO NEXT_PIECE
SOFAR$[CLIENT]="",STATUS$="404 Not Found",ANSWER$="{""error"":""no such page""}"
IF POS("POST /orders "=HEAD$)=1 THEN GOSUB TAKE
ANSWER:
HEAD$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: application/json"+EOL$+"Connection: close"
WRITE RECORD (2,ERR=NEXT_PIECE)HEAD$+EOL$+"Content-Length: "+STR(LEN(ANSWER$))+EOL$+EOL$+ANSWER$
HANG_UP:
SOFAR$[CLIENT]=""; REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
CLOSE (3)
RESET; PRECISION 3; GOTO HANG_UP     ! RESET forgets the subroutine that has failed, and the precision

! Only JSON is taken: other kinds a foreign page may send by the browser of whoever looks at it. jq takes the values out,
! one a line. The first line is ours, and so is the blank: a stranger's text never begins a file that OPEN reads.
TAKE:
STATUS$="411 Length Required",ANSWER$="{""error"":""the length is needed""}"
IF LENGTH$="" THEN RETURN
STATUS$="415 Unsupported Media Type",ANSWER$="{""error"":""JSON is needed""}"
IF POS("application/json"=LOWER(FNHEADER$("Content-Type")))<>1 THEN RETURN
STATUS$="400 Bad Request",ANSWER$="{""error"":""article and number are needed""}"
OPEN PURGE (3)OWN$; WRITE RECORD (3)" "+BODY$; CLOSE (3)
VALUES$="jq -r '(""order"",.article,.number)|tostring|gsub(""[[:cntrl:]]"";"" "")' "+OWN$+" 2>/dev/null"
VALUES$="rm -f "+OWN$+".txt; set -C; "+VALUES$  ! otherwise > would follow a link that somebody else has put there
SHELL WAIT VALUES$+" | LC_ALL=C.UTF-8 iconv -c -f UTF-8 -t WINDOWS-1252//TRANSLIT | tr '\212' S >"+OWN$+".txt"
OPEN (3)OWN$+".txt"
READ (3,END=REFUSED)*
READ (3,END=REFUSED)ARTICLE$
READ (3,END=REFUSED)NUMBER$
IF NUMBER$ LIKE "[.][0-9][0-9][0-9][0-9]*[1-9]" THEN GOTO REFUSED  ! NUM( would round it
NUMBER=NUM(REPLACE(NUMBER$,".",MID(STR(1.5),2,1)),ERR=REFUSED)  ! JSON has points, whatever people write here
IF ARTICLE$="" OR ARTICLE$="null" OR LEN(ARTICLE$)>100 OR NUMBER<=0 OR POS(","=NUMBER$)>0 THEN GOTO REFUSED
WRITE (1)"",ARTICLE$,NUMBER
STATUS$="201 Created",ANSWER$="{""order"":"+STR(NUM(KEC(1)))+"}"
REFUSED:
CLOSE (3); ERASE OWN$+".txt"
RETURN

! What stands behind a name in the request's head.
DEF FNHEADER$(LOCAL NAME$)
  LOCAL P,T$
  P=POS(UPPER(EOL$+NAME$+":")=UPPER(HEAD$))
  IF P=0 THEN RETURN ""
  T$=MID(HEAD$,P+LEN(NAME$)+3)
  RETURN STRIP(MID(T$,1,POS(EOL$=T$)-1),"B")
END_DEF
