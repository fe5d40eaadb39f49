! Accepts orders as JSON at http://localhost:8080/orders: ./run examples/take_orders.bas
! For another port, add -ARG 9000. Ctrl+C ends the service. This command sends an order:
!   curl --json '{"article":"NUT","number":5}' http://localhost:8080/orders
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
EOL$=$0D0A$; PRECISION 3             ! for orders of 0.125
KEYED "web_orders",[1:1:6:"+"],0,-300,ERR=*NEXT  ! the key numbers new orders
OPEN (1)"web_orders"
WORK_FILE$="order."+STR(SYSTEM_INFO(89)); SERIAL WORK_FILE$,ERR=*NEXT  ! a file that no other program uses
OPEN (2)"[tcp];"+PORT$+";BINDTO=127.0.0.1"   ! without BINDTO= also for other machines
PRINT "Orders are accepted at port ",PORT$

! The incomplete request of each client, by its socket. READ RECORD returns what has arrived, which can be a part of it.
MAX_CLIENTS=100000; DIM SOFAR$[MAX_CLIENTS]
NEXT_PIECE:
SETERR 0                             ! an error of the port ends the service
READ RECORD (2,SIZ=8192,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
SETERR FAILED                        ! any other error ends only the request
IF CLIENT>MAX_CLIENTS THEN REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE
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
IF POS("POST /orders "=HEAD$)=1 THEN GOSUB TAKE_ORDER
ANSWER:
HEAD$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: application/json"+EOL$+"Connection: close"
WRITE RECORD (2,ERR=NEXT_PIECE)HEAD$+EOL$+"Content-Length: "+STR(LEN(ANSWER$))+EOL$+EOL$+ANSWER$
HANG_UP:
SOFAR$[CLIENT]=""; REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
CLOSE (3)
RESET; PRECISION 3; GOTO HANG_UP     ! RESET drops the subroutine call that has failed, and the precision

! Accepts only JSON, because any web page can make the browsers of its visitors send other types. jq writes each value
! to a line. Untrusted data must not begin a file that OPEN reads, since OPEN recognises its own types of files by their
! first characters. Hence the space before BODY$, and the first line "order".
TAKE_ORDER:
STATUS$="411 Length Required",ANSWER$="{""error"":""the length is needed""}"
IF LENGTH$="" THEN RETURN
STATUS$="415 Unsupported Media Type",ANSWER$="{""error"":""JSON is needed""}"
IF POS("application/json"=LOWER(FNHEADER$("Content-Type")))<>1 THEN RETURN
STATUS$="400 Bad Request",ANSWER$="{""error"":""article and number are needed""}"
OPEN PURGE (3)WORK_FILE$; WRITE RECORD (3)" "+BODY$; CLOSE (3)
VALUES$="jq -r '(""order"",.article,.number)|tostring|gsub(""[[:cntrl:]]"";"" "")' "+WORK_FILE$+" 2>/dev/null"
VALUES$="rm -f "+WORK_FILE$+".txt; set -C; "+VALUES$  ! without set -C, > follows a link that another user has created
SHELL WAIT VALUES$+" | LC_ALL=C.UTF-8 iconv -c -f UTF-8 -t WINDOWS-1252//TRANSLIT | tr '\212' S >"+WORK_FILE$+".txt"
OPEN (3)WORK_FILE$+".txt"
READ (3,END=REFUSED)*
READ (3,END=REFUSED)ARTICLE$
READ (3,END=REFUSED)NUMBER$
IF NUMBER$ LIKE "[.][0-9][0-9][0-9][0-9]*[1-9]" THEN GOTO REFUSED  ! NUM( would round a fourth decimal
NUMBER=NUM(REPLACE(NUMBER$,".",MID(STR(1.5),2,1)),ERR=REFUSED)  ! the user may work with decimal commas
IF ARTICLE$="" OR ARTICLE$="null" OR LEN(ARTICLE$)>100 OR NUMBER<=0 OR POS(","=NUMBER$)>0 THEN GOTO REFUSED
WRITE (1)"",ARTICLE$,NUMBER
STATUS$="201 Created",ANSWER$="{""order"":"+STR(NUM(KEC(1)))+"}"
REFUSED:
CLOSE (3); ERASE WORK_FILE$+".txt"
RETURN

! Returns the value of a header of the request, or an empty string.
DEF FNHEADER$(LOCAL NAME$)
  LOCAL P,T$
  P=POS(UPPER(EOL$+NAME$+":")=UPPER(HEAD$))
  IF P=0 THEN RETURN ""
  T$=MID(HEAD$,P+LEN(NAME$)+3)
  RETURN STRIP(MID(T$,1,POS(EOL$=T$)-1),"B")
END_DEF
