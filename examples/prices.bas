! A web service: http://localhost:8080/prices has all articles as JSON, /prices/NUT one of them.
! The port can stand behind -ARG. Ctrl-C ends it.
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
GOSUB PREPARE
OPEN (2)"[tcp];"+PORT$
PRINT "Prices are served at port ",PORT$

! What has come of each client's requests, by his socket. They come in any pieces.
DIM SOFAR$[100000]
NEXT_PIECE:
READ RECORD (2,SIZ=4096,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
IF PIECE$="" THEN SOFAR$[CLIENT]="" ELSE SOFAR$[CLIENT]=SOFAR$[CLIENT]+PIECE$
NEXT_REQUEST:
END_OF_IT=POS(EOL$+EOL$=SOFAR$[CLIENT]); IF END_OF_IT=0 THEN GOTO NEXT_PIECE
REQUEST$=SOFAR$[CLIENT](1,END_OF_IT); SOFAR$[CLIENT]=MID(SOFAR$[CLIENT],END_OF_IT+4)
PATH$=REQUEST$(POS(" "=REQUEST$)+1)
PATH$=PATH$(1,POS(" "=PATH$+" ")-1)
STATUS$="200 OK"
IF PATH$="/prices" THEN GOSUB ALL ELSE GOSUB ONE
ANSWER$="HTTP/1.1 "+STATUS$+EOL$+"Content-Type: application/json; charset=windows-1252"+EOL$
WRITE RECORD (2,ERR=NEXT_PIECE)ANSWER$+"Content-Length: "+STR(LEN(BODY$))+EOL$+EOL$+BODY$
IF POS("Connection: close"=REQUEST$)=0 THEN GOTO NEXT_REQUEST
REMOVE (2); GOTO NEXT_PIECE

ALL:
BODY$=""
SELECT CODE$,NAME$,PRICE FROM 1 BEGIN ""
BODY$=BODY$+","+FNJSON$(CODE$,NAME$,PRICE)
NEXT RECORD
BODY$="["+BODY$(2)+"]"
RETURN

ONE:
READ (1,KEY=PATH$(9),DOM=UNKNOWN)CODE$,NAME$,PRICE
BODY$=FNJSON$(CODE$,NAME$,PRICE)
RETURN
UNKNOWN: STATUS$="404 Not Found"; BODY$="{""error"":""no such article""}"
RETURN

DEF FNJSON$(C$,N$,P)="{""code"":"""+C$+""",""name"":"""+REPLACE(N$,"""","\""")+""",""price"":"+STR(P)+"}"

PREPARE:
EOL$=$0D0A$
OPEN (1,ERR=MAKE)"prices"
RETURN
MAKE:
KEYED "prices",6,0,-100
OPEN (1)"prices"
WRITE (1,KEY="NUT")"NUT","Wing nut",0.12
WRITE (1,KEY="BOLT")"BOLT","Bolt 6 x 40",0.35
RETURN
