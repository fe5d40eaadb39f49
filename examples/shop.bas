! A small shop for the browser: customers order at http://localhost:8080, the office sees the orders at /office and sends
! its price list (code;name;price) there. The port can stand behind -ARG; Ctrl+C ends it. The file "password" in the
! current folder holds the office's password. The shop serves this machine alone: for others it needs SECURE= in the place
! of BINDTO=, or a proxy with TLS in front, since a password travels.
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
GOSUB PREPARE
OPEN (9)"[tcp];"+PORT$+";BINDTO=127.0.0.1"
PRINT "The shop is open at port ",PORT$

! What has come of each client's request, by his socket. It comes in any pieces. Only the office may send much.
NEXT_PIECE:
SETERR 0                                  ! an error at the port ends the shop
READ RECORD (9,SIZ=65536,END=NEXT_PIECE)PIECE$; CLIENT=IND(9)
SETERR FAILED                             ! any other one ends only the request
IF CLIENT>MOST_CLIENTS THEN REMOVE (9,ERR=NEXT_PIECE); GOTO NEXT_PIECE
IF PIECE$="" THEN SOFAR$[CLIENT]=""; GOTO NEXT_PIECE
ALL$=SOFAR$[CLIENT]+PIECE$; SOFAR$[CLIENT]=ALL$
HEAD_END=POS(EMPTY_LINE$=ALL$)
IF HEAD_END=0 THEN IF LEN(ALL$)<8000 THEN GOTO NEXT_PIECE ELSE GOTO HANG_UP
HEAD$=ALL$(1,HEAD_END+1),LENGTH$=FNHEADER$("Content-Length")
IS_OFFICE=POS("office="+SECRET$=FNHEADER$("Cookie"))>0
STATUS$="200 OK",MORE$="",PAGE$="",BODY$=""
IF POS("POST "=HEAD$)=1 THEN {
  IF NOT(LENGTH$ LIKE "^[0-9]+$") THEN STATUS$="411 Length Required"; GOTO ANSWER
  IF LEN(LENGTH$)>7 THEN STATUS$="413 Content Too Large"; GOTO ANSWER
  IF NUM(LENGTH$)>TBL(IS_OFFICE,4000,2000000) THEN STATUS$="413 Content Too Large"; GOTO ANSWER
  IF LEN(ALL$)<HEAD_END+3+NUM(LENGTH$) THEN GOTO NEXT_PIECE
  BODY$=MID(ALL$,HEAD_END+4,NUM(LENGTH$))
}
PAGE_ASKED$=HEAD$(1,POS(" HTTP/"=HEAD$+" HTTP/")-1)+"?"
SWITCH PAGE_ASKED$(1,POS("?"=PAGE_ASKED$)-1)
CASE "GET /","HEAD /"; GOSUB SHOW_ARTICLES; BREAK
CASE "POST /order"; GOSUB TAKE_ORDER; BREAK
CASE "GET /office"; GOSUB SHOW_OFFICE; BREAK
CASE "POST /login"; GOSUB LOG_IN; BREAK
CASE "POST /prices"; GOSUB TAKE_PRICES; BREAK
DEFAULT; STATUS$="404 Not Found"
END_SWITCH
ANSWER:
IF PAGE$="" THEN PAGE$="<p>"+STATUS$
PAGE$=TOP$+PAGE$
HEAD_OF_ANSWER$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: text/html; charset=windows-1252"+EOL$+MORE$
IF POS("HEAD "=HEAD$)=1 THEN PAGE_SENT$="" ELSE PAGE_SENT$=PAGE$
WRITE RECORD (9,ERR=*NEXT)HEAD_OF_ANSWER$+"Connection: close"+EOL$+"Content-Length: "+STR(LEN(PAGE$))+EMPTY_LINE$+PAGE_SENT$
HANG_UP:
SOFAR$[CLIENT]=""; REMOVE (9,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
CLOSE (3)
RESET; PRECISION 2; GOTO HANG_UP          ! RESET forgets the subroutine that has failed, and the precision

SHOW_ARTICLES:
PAGE$="<h1>Bolts &amp; Nuts</h1><form method=post action=/order><p><select name=article>"
SELECT CODE$,NAME$,PRICE FROM 1 BEGIN ""
  ROW$="<option value="""+FNSAFE$(CODE$)+""">"+FNSAFE$(NAME$)+", "+FNAMOUNT$(PRICE)+"</option>"
  PAGE$=PAGE$+ROW$
NEXT RECORD
PAGE$=PAGE$+"</select> <input name=number size=4 value=1> pieces<p><input name=name maxlength=60 required> your name"
PAGE$=PAGE$+"<p><button>Order</button></form>"
RETURN

TAKE_ORDER:
ARTICLE$=FNFIELD$("article"),NUMBER$=FNFIELD$("number"),CUSTOMER$=STRIP(FNFIELD$("name"),"B")
STATUS$="400 Bad Request",PAGE$="<p>Please choose an article, up to 9999 pieces, and tell your name. <a href=/>Back</a>"
IF NOT(NUMBER$ LIKE "^[0-9]+$") OR LEN(NUMBER$)>4 OR CUSTOMER$="" OR LEN(CUSTOMER$)>200 THEN RETURN
IF NUM(NUMBER$)=0 OR ARTICLE$="" OR LEN(ARTICLE$)>6 THEN RETURN
READ (1,KEY=ARTICLE$,DOM=*RETURN)CODE$,NAME$,PRICE
WRITE (2)"",CODE$,NUM(NUMBER$),PRICE,CUSTOMER$
STATUS$="200 OK",PAGE$="<p>Thank you, "+FNSAFE$(CUSTOMER$)+". This is order "+STR(NUM(KEC(2)))+": "
PAGE$=PAGE$+NUMBER$+" "+FNSAFE$(NAME$)+", "+FNAMOUNT$(NUM(NUMBER$)*PRICE)+". <a href=/>More</a>"
RETURN

LOG_IN:
IF FNFIELD$("password")<>PASSWORD$ THEN GOTO SHOW_OFFICE
STATUS$="303 See Other",MORE$="Location: /office"+EOL$
MORE$=MORE$+"Set-Cookie: office="+SECRET$+"; HttpOnly; SameSite=Strict; Path=/"+EOL$
RETURN

SHOW_OFFICE:
PAGE$="<form method=post action=/login><p><input type=password name=password autofocus> <button>Log in</button></form>"
IF NOT(IS_OFFICE) THEN RETURN
PAGE$="<h1>Orders</h1><table>"
SELECT ORDER$,CODE$,NUMBER,PRICE,CUSTOMER$ FROM 2 BEGIN ""
  ROW$="<tr><td>"+STR(NUM(ORDER$))+"<td>"+FNSAFE$(CUSTOMER$)+"<td>"+FNSAFE$(CODE$)
  ROW$=ROW$+"<td align=right>"+STR(NUMBER)+"<td align=right>"+FNAMOUNT$(NUMBER*PRICE)
  PAGE$=PAGE$+ROW$                               ! in a line without functions a long text grows at once
NEXT RECORD
PAGE$=PAGE$+"</table><h1>Price list</h1><form method=post action=/prices enctype=multipart/form-data>"
PAGE$=PAGE$+"<p><input type=file name=list> <button>Take it in</button></form>"
RETURN

! The browser sends the file between two lines of its own. A spreadsheet has written it in UTF-8 or in Windows-1252.
TAKE_PRICES:
IF NOT(IS_OFFICE) THEN STATUS$="403 Forbidden"; RETURN
FROM=POS(EMPTY_LINE$=BODY$),BORDER$=MID(BODY$,1,POS(EOL$=BODY$)-1),CHANGED=0,REFUSED$=""
IF FROM=0 OR LEN(BORDER$)<3 THEN STATUS$="400 Bad Request"; RETURN
LIST$=MID(BODY$,FROM+4); LIST$=MID(LIST$,1,MAX(POS(EOL$+BORDER$=LIST$)-1,0))
SERIAL OWN$,ERR=*NEXT
OPEN PURGE (3)OWN$; WRITE RECORD (3)"list"+EOL$+LIST$; CLOSE (3)  ! a text from outside never begins a file
COMMAND$="rm -f @.1; set -C; "            ! otherwise > would follow a link that somebody else has put there
COMMAND$=COMMAND$+"LC_ALL=C.UTF-8 iconv -f UTF-8 -t WINDOWS-1252//TRANSLIT @ >@.1 2>/dev/null && mv -T @.1 @ || rm @.1"
SHELL WAIT REPLACE(COMMAND$,"@",OWN$)
OPEN (3)OWN$; READ (3)*
READ (3,END=TAKEN)*                              ! the headings
NEXT_PRICE:
READ (3,END=TAKEN)CODE$:[STR(";")],NAME$:[STR(";")],PRICE$:[STR(";")]
IF CODE$+NAME$+PRICE$="" THEN GOTO NEXT_PRICE
CODE$=FNPLAIN$(CODE$),NAME$=FNPLAIN$(NAME$)
IF CODE$="" OR LEN(CODE$)>6 OR NAME$="" OR LEN(NAME$)>60 OR LEN(PRICE$)>9 THEN GOTO REFUSE
IF NOT(PRICE$ LIKE "^[0-9]+([.,][0-9][0-9]?)?$") THEN GOTO REFUSE  ! 2.000 may be 2 or 2000
STOCK$=""; EXTRACT (1,KEY=CODE$,DOM=*NEXT,BUSY=REFUSE)*,*,*,STOCK$  ! which other programs keep there
WRITE (1,BUSY=REFUSE)CODE$,NAME$,NUM(REPLACE(REPLACE(PRICE$,",","."),".",MID(STR(1.5),2,1))),STOCK$; CHANGED=CHANGED+1
GOTO NEXT_PRICE
REFUSE:
IF LEN(REFUSED$)<2000 THEN REFUSED$=REFUSED$+"<br>Not taken: "+FNSAFE$(MID(CODE$+" "+NAME$+" "+PRICE$,1,80))
GOTO NEXT_PRICE
TAKEN:
CLOSE (3); ERASE OWN$
PAGE$="<p>"+STR(CHANGED)+" articles are taken in."+REFUSED$+"<p><a href=/office>Back</a>"
RETURN

PREPARE:
LOCK OFF                                  ! a clerk who holds an article keeps no customer waiting
PRECISION 2; EOL$=$0D0A$,EMPTY_LINE$=EOL$+EOL$,MOST_CLIENTS=100000
DIM SOFAR$[MOST_CLIENTS]
TOP$="<!DOCTYPE html><title>Bolts & Nuts</title><style>body{font:16px sans-serif;margin:2em auto;max-width:40em}"
TOP$=TOP$+"td{padding:.2em 1em .2em 0}</style>"
KEYED "articles",[1:1:6],0,-200,ERR=*NEXT
KEYED "shop_orders",[1:1:6:"+"],0,-400,ERR=*NEXT
OPEN (1)"articles",(2)"shop_orders"
OPEN (3)"password"; READ RECORD (3)PASSWORD$; CLOSE (3); PASSWORD$=FNPLAIN$(PASSWORD$)
IF PASSWORD$="" THEN PRINT "The first line of the file ""password"" is empty"; QUIT_WITH 1
OPEN (3)"/dev/urandom"
WHILE LEN(SECRET$)<32
  READ RECORD (3,SIZ=16)PIECE$; SECRET$=SECRET$+HEX(PIECE$)
WEND
CLOSE (3)
OWN$="shop."+STR(SYSTEM_INFO(89))         ! a file that no other program uses
RETURN

! What stands behind a name in the request's head.
DEF FNHEADER$(LOCAL NAME$)
  LOCAL P,T$
  P=POS(UPPER(EOL$+NAME$+":")=UPPER(HEAD$))
  IF P=0 THEN RETURN ""
  T$=MID(HEAD$,P+LEN(NAME$)+3)
  RETURN STRIP(MID(T$,1,POS(EOL$=T$)-1),"B")
END_DEF

! A field of a form, which has + for a blank and %FC for a letter.
DEF FNFIELD$(LOCAL NAME$)
  LOCAL P,T$,R$
  P=POS("&"+NAME$+"="="&"+BODY$)
  IF P=0 THEN RETURN ""
  T$=MID(BODY$,P+LEN(NAME$)+1); T$=REPLACE(MID(T$,1,POS("&"=T$+"&")-1),"+"," ")
  P=POS("%"=T$)
  WHILE P>0
    R$=R$+MID(T$,1,P-1)
    IF MID(T$,P+1,2) LIKE "^[0-9A-Fa-f][0-9A-Fa-f]$" THEN R$=R$+UNHEX(MID(T$,P+1,2))
    T$=MID(T$,P+3); P=POS("%"=T$)
  WEND
  RETURN FNPLAIN$(R$+T$)
END_DEF

! A text for a record: $8A$ would part its fields, and control characters do something where they are printed.
DEF FNPLAIN$(LOCAL T$)
  LOCAL I
  T$=REPLACE(T$,$8A$,"S")
  FOR I=0 TO 31; T$=REPLACE(T$,CHR(I)," "); NEXT I
  RETURN T$
END_DEF

! A text for a page. A letter that Windows-1252 lacks has come as &#321; and goes back so.
DEF FNSAFE$(LOCAL T$)
  T$=REPLACE(REPLACE(T$,"&","&amp;"),"&amp;#","&#")
  RETURN REPLACE(REPLACE(REPLACE(T$,"<","&lt;"),">","&gt;"),"""","&quot;")
END_DEF
DEF FNAMOUNT$(LOCAL X)=STRIP(STR(X:"-###,###,##0.00","a lot"),"B")
