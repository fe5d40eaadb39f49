! Field lists of a channel (IOL=), and named records (REC=).
SETERR *PROCEED
INDEXED "I1",0,40; OPEN (1,IOL=FIELDS,REC=R$)"I1"
R.A$="one"; R.N=2; R.M$="three"; A$="other"
WRITE (1); R.A$=""; R.N=0; READ (1,IND=0); PRINT R.A$,R.N,R.M$,A$  ! => one 2threeother
WRITE (1,IND=1,REC=*)A$,5; READ (1,IND=1)A$,N; PRINT R.A$,R.N  ! => other 5
READ (1,IND=1,REC=FIELD_STR("Q"))A$,N; PRINT Q.A$,Q.N  ! => other 5
PRINT FIELD_LIST(1,""),FIELD_LIST(RECORD 1),FIELD_STR(1,"A")  ! => AŠNŠMŠRother
PRINT FIELD_TEXT(FIELDS,REC=R$,SEP=",")  ! => other,5,three,
CLOSE (1)

DIM T$:"CODE:C(4),QTY:N(4)"; T.CODE$="AB"; T.QTY=7
OPEN (1)"I1"; WRITE (1,IND=2)T$; READ (1,IND=2)T$; PRINT T.CODE$,"|",T.QTY  ! => AB  | 7
PRINT FIELD_NUM(T$,"QTY"),FIELD_STR(T$,"CODE$"),HEX(FIELD_LIST(T$,"CODE$"))  ! =>  7AB  0000B90204434F4445FF
FIELDS: IOLIST A$,N,M$
