! terminals: window remote
! databases: sqlite
! Strings as numbers: all ways to read a user's input have the same result, and so have all ways to read data that others
! have stored. NUM( is for the program's own strings.
SETERR *PROCEED; PRECISION 6; UNREAD=.000001; MASK$="-###,###,##0.000"; DIM R$:"AMOUNT:C(*)"
MULTI_LINE 1,@(1,1,20,1); F=1; MULTI_LINE 2,@(1,2,20,1),FORMAT=MASK$; H=2
GRID 3,@(0,3,60,8); G=3; G'ColumnsWide=2; G'RowsHigh=1; G'Row=0; G'Column=2; G'CellFormat$=MASK$; G'Row=1
D$=ENV("TEST_TABLES"); OPEN (8)D$+";"; WRITE RECORD (8)"create table amounts(no varchar(2) primary key, amount varchar(20))"
OPEN (9)D$+"amounts;KEY=no"; SERIAL "list"
FOR PASS=1 TO 3
IF PASS=2 THEN SET_PARAM 'DP'=44,'TH'=46,'!D'  ! the same with "," and "." swapped
IF PASS=3 THEN SET_PARAM -'!D'                 ! masks alone have them swapped
RESTORE; READ_DATA T$,TYPED$,STORED$,OWN$
WHILE T$<>"end"
IF PASS=2 THEN TRANSLATE T$,".-,",","
WANT$=TYPED$; GOSUB TYPED; WANT$=STORED$; GOSUB STORED
WANT$=OWN$; N=UNREAD; N=NUM(T$); WAY$="NUM("; GOSUB CHECK
READ_DATA T$,TYPED$,STORED$,OWN$
WEND
NEXT PASS
PRINT PASS,T$ ! =>  4end
! Where a blank separates thousands, masks still fill up with blanks.
SET_PARAM 'TH'=32,'!D'; RESTORE BLANKS; READ_DATA X
WHILE X
T$=STR(X:MASK$)+" ",WANT$=STR(X); GOSUB TYPED; GOSUB STORED; READ_DATA X
WEND
T$="1 23",WANT$="error 26"; GOSUB TYPED; GOSUB STORED; PRINT T$ ! => 1 23
END

TYPED:
N=UNREAD; PREINPUT T$; OBTAIN N; WAY$="typed line"; GOSUB CHECK
F'Value$=T$; N=UNREAD; N=F'Value; WAY$="field"; GOSUB CHECK
G'Column=1; G'Value$=T$; N=UNREAD; N=G'Value; WAY$="cell"; GOSUB CHECK
IF PASS=3 THEN RETURN
IF T$<>"" AND NOT(T$ LIKE "[0-9]") THEN RETURN  ! 0 with a mask
N=UNREAD; PREINPUT T$; OBTAIN N:MASK$; WAY$="typed line with a mask"; GOSUB CHECK
X=1/0; N=UNREAD; H'Value$=T$; IF ERR=40 THEN N=H'Value
WAY$="field with a mask"; GOSUB CHECK
G'Column=2; G'Value$=T$; N=UNREAD; N=G'Value; WAY$="cell with a mask"; GOSUB CHECK
RETURN

STORED:
OPEN LOCK (7)"list"; PURGE (7); FOR I=1 TO 3; PRINT (7)T$; NEXT I; CLOSE (7); OPEN (7)"list"
N=UNREAD; READ (7)N; WAY$="READ"; GOSUB CHECK
N=UNREAD; INPUT (7)N; WAY$="INPUT from a file"; GOSUB CHECK
N=UNREAD; INPUT (7)N:MASK$; WAY$="INPUT from a file with a mask"; IF PASS<3 THEN GOSUB CHECK
CLOSE (7); N=UNREAD; READ_DATA FROM T$ TO N; WAY$="READ_DATA"; GOSUB CHECK
R$=T$; N=UNREAD; N=FIELD_NUM(R$,"AMOUNT"); WAY$="field of a record"; GOSUB CHECK
WRITE (9,KEY="1")"1",T$; N=UNREAD; READ (9,KEY="1")*,N; WAY$="column"; GOSUB CHECK
RETURN

CHECK:
IF N=UNREAD THEN V$="error "+STR(ERR) ELSE V$=STR(N); IF PASS=2 THEN TRANSLATE V$,".",","
IF V$<>WANT$ THEN PRINT PASS," ",T$,", ",WAY$,": ",V$," in place of ",WANT$
RETURN

!    string       typed      stored     NUM(
DATA "",          "0",       "0",       "0"
DATA "7",         "7",       "7",       "7"
DATA "12.5",      "12.5",    "12.5",    "12.5"
DATA "12,50",     "12.5",    "error 26","1250"
DATA "-12,50",    "-12.5",   "error 26","-1250"
DATA "0,125",     "0.125",   "error 26","125"
DATA "+0,5",      "0.5",     "error 26","5"
DATA ",125",      "0.125",   "error 26","125"
DATA "1,250",     "1250",    "1250",    "1250"
DATA "1,250-",    "-1250",   "-1250",   "-1250"
DATA "-1,250.75", "-1250.75","-1250.75","-1250.75"
DATA "$1,234.50", "1234.5",  "1234.5",  "1234.5"
DATA "12,34,567", "1234567", "1234567", "1234567"
DATA "1234,567",  "1234.567","error 26","1234567"
DATA "1234.567",  "1234.567","1234.567","1234.567"
DATA "1234,",     "1234",    "1234",    "1234"
DATA "1.234,56",  "error 26","error 26","1.23456"
DATA "1.250,500", "error 26","error 26","1.2505"
DATA "000,125",   "0.125",   "125",     "125"
DATA "0,012.50",  "error 26","12.5",    "12.5"
DATA " 12.5 ",    "12.5",    "12.5",    "12.5"
DATA "-",         "error 26","error 26","error 26"
DATA "free",      "error 26","error 26","error 26"
DATA "12 free",   "error 26","error 26","error 26"
DATA "end","","",""

BLANKS: DATA "12,5","-1234,5","123456","0,125","-1234567,89","0"
