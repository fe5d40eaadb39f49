! A small web shop at http://localhost:8080: echo secret >password; ./run examples/shop.bas
! Customers order there. At /office, the office logs in with the password from the file "password" in the current
! folder, sees the orders and uploads its price list (code;name;price). For another port, add -ARG 9000. Ctrl+C ends the
! shop. It serves only this machine. For others, write SECURE= instead of BINDTO=, or use a proxy with TLS: otherwise
! the password crosses the network unencrypted.
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
GOSUB PREPARE
OPEN (9)"[tcp];"+PORT$+";BINDTO=127.0.0.1"
PRINT "The shop is open at port ",PORT$

! The incomplete request of each client, by its socket. READ RECORD returns what has arrived, which can be a part of it.
! Only the office can send large requests.
NEXT_PIECE:
SETERR 0                                  ! an error of the port ends the shop
READ RECORD (9,SIZ=65536,END=NEXT_PIECE)PIECE$; CLIENT=IND(9)
SETERR FAILED                             ! any other error ends only the request
IF CLIENT>MAX_CLIENTS THEN REMOVE (9,ERR=NEXT_PIECE); GOTO NEXT_PIECE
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
CASE "POST /prices"; GOSUB IMPORT_PRICES; BREAK
DEFAULT; STATUS$="404 Not Found"
END_SWITCH
ANSWER:
IF PAGE$="" THEN PAGE$="<p>"+STATUS$
PAGE$=PAGE_TOP$+PAGE$
HEAD_OF_ANSWER$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: text/html; charset=windows-1252"+EOL$+MORE$
IF POS("HEAD "=HEAD$)=1 THEN PAGE_SENT$="" ELSE PAGE_SENT$=PAGE$
WRITE RECORD (9,ERR=*NEXT)HEAD_OF_ANSWER$+"Connection: close"+EOL$+"Content-Length: "+STR(LEN(PAGE$))+EMPTY_LINE$+PAGE_SENT$
HANG_UP:
SOFAR$[CLIENT]=""; REMOVE (9,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
CLOSE (3)
RESET; PRECISION 2; GOTO HANG_UP          ! RESET drops the subroutine call that has failed, and the precision

SHOW_ARTICLES:
PAGE$="<h1>Bolts &amp; Nuts</h1><form method=post action=/order><p><select name=article>"
SELECT CODE$,NAME$,PRICE FROM 1 BEGIN ""
  ROW$="<option value="""+FNHTML$(CODE$)+""">"+FNHTML$(NAME$)+", "+FNAMOUNT$(PRICE)+"</option>"
  PAGE$=PAGE$+ROW$
NEXT RECORD
PAGE$=PAGE$+"</select> <input name=number size=4 value=1> pieces<p><input name=name maxlength=60 required> your name"
PAGE$=PAGE$+"<p><button>Order</button></form>"
RETURN

TAKE_ORDER:
ARTICLE$=FNFIELD$("article"),NUMBER$=FNFIELD$("number"),CUSTOMER$=STRIP(FNFIELD$("name"),"B")
STATUS$="400 Bad Request",PAGE$="<p>Please choose an article and enter 1 to 9999 pieces and your name. <a href=/>Back</a>"
IF NOT(NUMBER$ LIKE "^[0-9]+$") OR LEN(NUMBER$)>4 OR CUSTOMER$="" OR LEN(CUSTOMER$)>200 THEN RETURN
IF NUM(NUMBER$)=0 OR ARTICLE$="" OR LEN(ARTICLE$)>6 THEN RETURN
READ (1,KEY=ARTICLE$,DOM=*RETURN)CODE$,NAME$,PRICE
WRITE (2)"",CODE$,NUM(NUMBER$),PRICE,CUSTOMER$
STATUS$="200 OK",PAGE$="<p>Thank you, "+FNHTML$(CUSTOMER$)+". This is order "+STR(NUM(KEC(2)))+": "
PAGE$=PAGE$+NUMBER$+" "+FNHTML$(NAME$)+", "+FNAMOUNT$(NUM(NUMBER$)*PRICE)+". <a href=/>More</a>"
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
  ROW$="<tr><td>"+STR(NUM(ORDER$))+"<td>"+FNHTML$(CUSTOMER$)+"<td>"+FNHTML$(CODE$)
  ROW$=ROW$+"<td align=right>"+STR(NUMBER)+"<td align=right>"+FNAMOUNT$(NUMBER*PRICE)
  PAGE$=PAGE$+ROW$                               ! a long string grows fastest in a line without functions
NEXT RECORD
PAGE$=PAGE$+"</table><h1>Price list</h1><form method=post action=/prices enctype=multipart/form-data>"
PAGE$=PAGE$+"<p><input type=file name=list> <button>Import</button></form>"
RETURN

! The browser sends the file between two boundary lines. Spreadsheets write it in UTF-8 or in Windows-1252.
IMPORT_PRICES:
IF NOT(IS_OFFICE) THEN STATUS$="403 Forbidden"; RETURN
FROM=POS(EMPTY_LINE$=BODY$),BORDER$=MID(BODY$,1,POS(EOL$=BODY$)-1),CHANGED=0,REFUSED$=""
IF FROM=0 OR LEN(BORDER$)<3 THEN STATUS$="400 Bad Request"; RETURN
LIST$=MID(BODY$,FROM+4); LIST$=MID(LIST$,1,MAX(POS(EOL$+BORDER$=LIST$)-1,0))
SERIAL WORK_FILE$,ERR=*NEXT
OPEN PURGE (3)WORK_FILE$; WRITE RECORD (3)"list"+EOL$+LIST$; CLOSE (3)  ! untrusted data must not begin a file
COMMAND$="rm -f @.1; set -C; "            ! without set -C, > follows a link that another user has created
COMMAND$=COMMAND$+"LC_ALL=C.UTF-8 iconv -f UTF-8 -t WINDOWS-1252//TRANSLIT @ >@.1 2>/dev/null && mv -T @.1 @ || rm @.1"
SHELL WAIT REPLACE(COMMAND$,"@",WORK_FILE$)
OPEN (3)WORK_FILE$; READ (3)*
READ (3,END=IMPORTED)*                           ! the headings
NEXT_PRICE:
READ (3,END=IMPORTED)CODE$:[STR(";")],NAME$:[STR(";")],PRICE$:[STR(";")]
IF CODE$+NAME$+PRICE$="" THEN GOTO NEXT_PRICE
CODE$=FNCLEAN$(CODE$),NAME$=FNCLEAN$(NAME$)
IF CODE$="" OR LEN(CODE$)>6 OR NAME$="" OR LEN(NAME$)>60 OR LEN(PRICE$)>9 THEN GOTO REFUSE
IF NOT(PRICE$ LIKE "^[0-9]+([.,][0-9][0-9]?)?$") THEN GOTO REFUSE  ! 2.000 may be 2 or 2000
STOCK$=""; EXTRACT (1,KEY=CODE$,DOM=*NEXT,BUSY=REFUSE)*,*,*,STOCK$  ! other programs keep the stock there
WRITE (1,BUSY=REFUSE)CODE$,NAME$,NUM(REPLACE(REPLACE(PRICE$,",","."),".",MID(STR(1.5),2,1))),STOCK$; CHANGED=CHANGED+1
GOTO NEXT_PRICE
REFUSE:
IF LEN(REFUSED$)<2000 THEN REFUSED$=REFUSED$+"<br>Not imported: "+FNHTML$(MID(CODE$+" "+NAME$+" "+PRICE$,1,80))
GOTO NEXT_PRICE
IMPORTED:
CLOSE (3); ERASE WORK_FILE$
PAGE$="<p>Imported articles: "+STR(CHANGED)+REFUSED$+"<p><a href=/office>Back</a>"
RETURN

PREPARE:
LOCK OFF                                  ! customers don't wait for an article that the office has locked
PRECISION 2; EOL$=$0D0A$,EMPTY_LINE$=EOL$+EOL$,MAX_CLIENTS=100000
DIM SOFAR$[MAX_CLIENTS]
PAGE_TOP$="<!DOCTYPE html><title>Bolts & Nuts</title><style>body{font:16px sans-serif;margin:2em auto;max-width:40em}"
PAGE_TOP$=PAGE_TOP$+"td{padding:.2em 1em .2em 0}</style>"
KEYED "articles",[1:1:6],0,-200,ERR=*NEXT
KEYED "shop_orders",[1:1:6:"+"],0,-400,ERR=*NEXT
OPEN (1)"articles",(2)"shop_orders"
OPEN (3)"password"; READ RECORD (3)PASSWORD$; CLOSE (3); PASSWORD$=FNCLEAN$(PASSWORD$)
IF PASSWORD$="" THEN PRINT "The first line of the file ""password"" is empty"; QUIT_WITH 1
OPEN (3)"/dev/urandom"
WHILE LEN(SECRET$)<32
  READ RECORD (3,SIZ=16)PIECE$; SECRET$=SECRET$+HEX(PIECE$)
WEND
CLOSE (3)
WORK_FILE$="shop."+STR(SYSTEM_INFO(89))   ! a name that no other program uses
RETURN

! Returns the value of a header of the request, or an empty string.
DEF FNHEADER$(LOCAL NAME$)
  LOCAL P,T$
  P=POS(UPPER(EOL$+NAME$+":")=UPPER(HEAD$))
  IF P=0 THEN RETURN ""
  T$=MID(HEAD$,P+LEN(NAME$)+3)
  RETURN STRIP(MID(T$,1,POS(EOL$=T$)-1),"B")
END_DEF

! Returns a field of the form, in which + is a space and %FC the letter ü.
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
  RETURN FNCLEAN$(R$+T$)
END_DEF

! Cleans a string for a record: $8A$ would separate fields, and a terminal or printer would obey control characters.
DEF FNCLEAN$(LOCAL T$)
  LOCAL I
  T$=REPLACE(T$,$8A$,"S")
  FOR I=0 TO 31; T$=REPLACE(T$,CHR(I)," "); NEXT I
  RETURN T$
END_DEF

! Escapes a string for HTML. Browsers send letters that Windows-1252 lacks as &#321; or similar, which stays as it is.
DEF FNHTML$(LOCAL T$)
  T$=REPLACE(REPLACE(T$,"&","&amp;"),"&amp;#","&#")
  RETURN REPLACE(REPLACE(REPLACE(T$,"<","&lt;"),">","&gt;"),"""","&quot;")
END_DEF
DEF FNAMOUNT$(LOCAL X)=STRIP(STR(X:"-###,###,##0.00","a lot"),"B")
