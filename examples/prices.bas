! A web service: http://localhost:8080/prices has all articles as JSON, /prices/NUT one of them.
! The port can stand behind -ARG. Ctrl+C ends it.
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
GOSUB PREPARE
OPEN (2)"[tcp];"+PORT$
PRINT "Prices are served at port ",PORT$

! What has come of each client's requests, by his socket. They come in any pieces.
MOST_CLIENTS=100000; DIM SOFAR$[MOST_CLIENTS]
NEXT_PIECE:
SETERR 0                             ! an error at the port ends the service
READ RECORD (2,SIZ=4096,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
SETERR FAILED                        ! any other one ends only the request
IF CLIENT>MOST_CLIENTS THEN GOTO HANG_UP
IF PIECE$="" THEN REST$="" ELSE REST$=SOFAR$[CLIENT]+PIECE$
END_OF_IT=POS(EMPTY_LINE$=REST$)
IF END_OF_IT=0 THEN SOFAR$[CLIENT]=REST$; IF LEN(REST$)<10000 THEN GOTO NEXT_PIECE ELSE GOTO HANG_UP
REQUEST$=REST$(1,END_OF_IT); REST$=REST$(END_OF_IT+4); SOFAR$[CLIENT]=""
VERSION=POS(" HTTP/1."=REQUEST$); IF VERSION=0 THEN GOTO HANG_UP
IS_HEAD=POS("HEAD /"=REQUEST$)=1
STATUS$="405 Method Not Allowed"+EOL$+"Allow: GET, HEAD",BODY$="{""error"":""prices can only be read""}"
IF POS("GET /"=REQUEST$)<>1 AND NOT(IS_HEAD) THEN GOTO ANSWER
P=POS("/"=REQUEST$),PATH$=REQUEST$(P,VERSION-P)+"?",PATH$=PATH$(1,POS("?"=PATH$)-1),STATUS$="200 OK"
IF PATH$="/prices" THEN GOSUB ALL ELSE GOSUB ONE
ANSWER:
ANSWER$="HTTP/1.1 "+STATUS$+HEAD$+STR(LEN(BODY$))+EMPTY_LINE$
IF NOT(IS_HEAD) THEN ANSWER$=ANSWER$+BODY$
WRITE RECORD (2,ERR=NEXT_PIECE)ANSWER$
! Whoever asks on before he has his answer may want more than he takes: he gets this one. So does whoever sends more than a
! question along: that is none, though it may look like one.
TOLD$=LOWER(REQUEST$); MORE=POS("content-length:"=TOLD$)+POS("transfer-encoding:"=TOLD$)+POS(": close"=TOLD$)
IF REST$="" AND REQUEST$(VERSION+8,1)<>"0" AND MORE=0 THEN GOTO NEXT_PIECE
HANG_UP:
REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
RESET; GOTO HANG_UP                  ! RESET forgets the subroutine that has failed

ALL:
BODY$=""
SELECT CODE$,NAME$,PRICE FROM 1 BEGIN ""
GOSUB SHOW; BODY$=BODY$+","+SHOWN$
NEXT RECORD
BODY$="["+MID(BODY$,2)+"]"
RETURN

ONE:
IF POS("/prices/"=PATH$)<>1 THEN GOTO UNKNOWN
READ (1,KEY=FNDECODED$(PATH$(9)),ERR=UNKNOWN)CODE$,NAME$,PRICE
GOSUB SHOW; BODY$=SHOWN$
RETURN
UNKNOWN: STATUS$="404 Not Found"; BODY$="{""error"":""no such article""}"
RETURN

! In JSON a number has a point, whatever people write here.
SHOW:
SHOWN$="{""code"":"""+FNJSON$(CODE$)+""",""name"":"""+FNJSON$(NAME$)+""",""price"":"
SHOWN$=SHOWN$+REPLACE(STR(PRICE),MID(STR(1.5),2,1),".")+"}"
RETURN

! In JSON all but plain letters can go by their number in Unicode: another one than here from $80 to $9F.
DEF FNJSON$(LOCAL LATER$)
  LOCAL P,C,T$
  P=POS(PLAIN$^LATER$)
  WHILE P>0
    C=ASC(LATER$(P)); T$=T$+LATER$(1,P-1)+"\u"; LATER$=MID(LATER$,P+1)
    IF C<128 OR C>159 THEN T$=T$+"00"+HEX(CHR(C)) ELSE T$=T$+ABOVE_127$(C*4-511,4)
    P=POS(PLAIN$^LATER$)
  WEND
  RETURN T$+LATER$
END_DEF

! In an address %20 is a blank, and %C3%9C the letter Ü.
DEF FNDECODED$(LOCAL LATER$)
  LOCAL P,T$,ABOVE
  P=POS("%"=LATER$)
  WHILE P>0
    T$=T$+LATER$(1,P-1),LATER$=MID(LATER$,P+1),ABOVE=0
    IF MID(LATER$,1,3)="C2%" THEN LATER$=MID(LATER$,4)
    IF MID(LATER$,1,3)="C3%" THEN LATER$=MID(LATER$,4),ABOVE=64
    IF MID(LATER$,1,2) LIKE "^[0-9A-Fa-f][0-9A-Fa-f]$" THEN T$=T$+CHR(MOD(ASC(UNHEX(LATER$(1,2)))+ABOVE,256))
    LATER$=MID(LATER$,3); P=POS("%"=LATER$)
  WEND
  RETURN T$+LATER$
END_DEF

PREPARE:
LOCK OFF                             ! a price that somebody changes just now is read as it was
EOL$=$0D0A$; EMPTY_LINE$=EOL$+EOL$
HEAD$=EOL$+"Content-Type: application/json"+EOL$+"Content-Length: "
FOR C=32 TO 126; IF C<>34 AND C<>92 THEN PLAIN$=PLAIN$+CHR(C)
NEXT
ABOVE_127$="20AC0081201A0192201E20262020202102C62030016020390152008D017D008F"
ABOVE_127$=ABOVE_127$+"009020182019201C201D20222013201402DC21220161203A0153009D017E0178"
OPEN (1,ERR=MAKE)"prices"
RETURN
MAKE:
KEYED "prices",6,0,-100
OPEN (1)"prices"
WRITE (1,KEY="NUT")"NUT","Wing nut",0.12
WRITE (1,KEY="BOLT")"BOLT","Bolt 6 x 40",0.35
RETURN
