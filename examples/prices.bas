! Serves a price list as JSON at http://localhost:8080/prices: ./run examples/prices.bas
! /prices/NUT returns a single article. For another port, add -ARG 9000. Ctrl+C ends the service.
PORT$="8080"; PORT$=ARG(1,ERR=*NEXT)
GOSUB PREPARE
OPEN (2)"[tcp];"+PORT$
PRINT "Prices are served at port ",PORT$

! The incomplete request of each client, by its socket. READ RECORD returns what has arrived, which can be a part of a
! request or several requests.
MAX_CLIENTS=100000; DIM SOFAR$[MAX_CLIENTS]
NEXT_PIECE:
SETERR 0                             ! an error of the port ends the service
READ RECORD (2,SIZ=4096,END=NEXT_PIECE)PIECE$; CLIENT=IND(2)
SETERR FAILED                        ! any other error ends only the request
IF CLIENT>MAX_CLIENTS THEN GOTO HANG_UP
IF PIECE$="" THEN REST$="" ELSE REST$=SOFAR$[CLIENT]+PIECE$
HEAD_END=POS(EMPTY_LINE$=REST$)
IF HEAD_END=0 THEN SOFAR$[CLIENT]=REST$; IF LEN(REST$)<10000 THEN GOTO NEXT_PIECE ELSE GOTO HANG_UP
REQUEST$=REST$(1,HEAD_END); REST$=REST$(HEAD_END+4); SOFAR$[CLIENT]=""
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
! The connection stays open for the next request, unless the client asks to close it or uses HTTP/1.0. It is also closed
! if the client has sent more before this answer, since it may request more than it reads, or if the request has a body,
! which could look like another request.
HEADERS$=LOWER(REQUEST$); IS_LAST=POS("content-length:"=HEADERS$)+POS("transfer-encoding:"=HEADERS$)+POS(": close"=HEADERS$)
IF REST$="" AND REQUEST$(VERSION+8,1)<>"0" AND IS_LAST=0 THEN GOTO NEXT_PIECE
HANG_UP:
REMOVE (2,ERR=NEXT_PIECE); GOTO NEXT_PIECE

FAILED:
PRINT "Error",ERR," in line",ERROR_LINE,": ",MSG(ERR)
RESET; GOTO HANG_UP                  ! RESET drops the subroutine call that has failed

ALL:
BODY$=""
SELECT CODE$,NAME$,PRICE FROM 1 BEGIN ""
GOSUB TO_JSON; BODY$=BODY$+","+ARTICLE$
NEXT RECORD
BODY$="["+MID(BODY$,2)+"]"
RETURN

ONE:
IF POS("/prices/"=PATH$)<>1 THEN GOTO UNKNOWN
READ (1,KEY=FNDECODED$(PATH$(9)),ERR=UNKNOWN)CODE$,NAME$,PRICE
GOSUB TO_JSON; BODY$=ARTICLE$
RETURN
UNKNOWN: STATUS$="404 Not Found"; BODY$="{""error"":""no such article""}"
RETURN

! JSON has decimal points, also if the user works with decimal commas.
TO_JSON:
ARTICLE$="{""code"":"""+FNJSON$(CODE$)+""",""name"":"""+FNJSON$(NAME$)+""",""price"":"
ARTICLE$=ARTICLE$+REPLACE(STR(PRICE),MID(STR(1.5),2,1),".")+"}"
RETURN

! Escapes a string for JSON: quotes, backslashes and all characters but plain ASCII become \u and their Unicode number,
! which differs from the character code from $80 to $9F.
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

! Decodes an address, in which %20 is a space and %C3%9C the letter Ü.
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
LOCK OFF                             ! READ also returns records that another user has locked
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
