! Random programs print the same lines in every mode: run or called, traced, with a breakpoint that is never reached, over
! ssh://, and compiled.
! not elsewhere: it goes there by itself
COUNT=12; IF ENV("VLT_TEST_LONG")>"" THEN COUNT=1000
DIM S$[99],N$[99],T$[99]
FOR LINES=0 TO 99; READ_DATA S$[LINES]; IF S$[LINES]="" THEN BREAK
NEXT LINES
FOR NUMBERS=0 TO 99; READ_DATA N$[NUMBERS]; IF N$[NUMBERS]="" THEN BREAK
NEXT NUMBERS
FOR TEXTS=0 TO 99; READ_DATA T$[TEXTS]; IF T$[TEXTS]="" THEN BREAK
NEXT TEXTS

SERIAL "typed"; OPEN LOCK (1)"typed"
RANDOMIZE 19
FOR CASE=1 TO COUNT
NAME$="program"+STR(CASE); SERIAL NAME$; OPEN LOCK (2)NAME$
PRINT (2)"SETERR "+TBL(RND(3)=0,"AGAIN","*PROCEED")
FILE$="begin"; GOSUB COPY; PRINT (2)"PRINT (9)"""+NAME$+""""
K=0; FOR I=1 TO 2+RND(9); GOSUB MAKE; PRINT (2)LINE$; NEXT I
FILE$="end"; GOSUB COPY; CLOSE (2)
PRINT (1)"LOAD """+NAME$+""""; PRINT (1)"SAVE """+NAME$+""""
NEXT CASE
CLOSE (1)

RUN$="VLTTERM=window QT_QPA_PLATFORM=offscreen $VLT_BUILD/vltwin ",COUNT$=" "+STR(COUNT)
SHELL WAIT "for i in `seq"+COUNT$+"`; do "+RUN$+"program$i -ARG one$i; cat one$i; done >alone"
SHELL WAIT RUN$+"all -ARG called"+COUNT$
SHELL WAIT RUN$+"with_trace -ARG traced"+COUNT$
SHELL WAIT RUN$+"with_stop -ARG stopped"+COUNT$
SHELL WAIT "VLTSSH=$VLT_ROOT/tests/without_ssh VLTINI=$VLT_ROOT/tests/without_ssh.ini "+RUN$+"ssh://me@here/$PWD/all -ARG there"+COUNT$
SHELL WAIT "VLTTERM=stream $VLT_BUILD/vltwin <typed >answers 2>&1; "+RUN$+"all -ARG compiled"+COUNT$
FOR WAY=1 TO 5
WAY$=TBL(WAY-1,"called","traced","stopped","there","compiled")
OPEN (1)"alone"; OPEN (2)WAY$; SAME=0
WHILE 1
READ RECORD (1,END=*BREAK)A$; B$="nothing more"; READ RECORD (2,END=*NEXT)B$
IF MID(A$,1,7)="program" THEN NAME$=A$
IF A$<>B$ THEN PRINT NAME$," alone: ",A$,'LF',WAY$,": ",B$; BREAK
SAME++
WEND
CLOSE (1),(2); PRINT WAY$,SAME>COUNT*6
NEXT WAY
! => called 1
! => traced 1
! => stopped 1
! => there 1
! => compiled 1
END

COPY: OPEN (3)FILE$; WHILE 1; READ RECORD (3,END=*BREAK)LINE$; PRINT (2)LINE$; WEND
CLOSE (3); RETURN

MAKE: LINE$=S$[RND(LINES)]; IF RND(2) THEN LINE$=LINE$+"; "+S$[RND(LINES)]
P=1
WHILE P<=LEN(LINE$)
C$=MID(LINE$,P,1); PART$=""
IF C$="?" THEN PART$=N$[RND(NUMBERS)]
IF C$="&" THEN PART$=T$[RND(TEXTS)]
IF C$="~" THEN K++; PART$=STR(K)
IF PART$="" THEN P++ ELSE LINE$=MID(LINE$,1,P-1)+PART$+MID(LINE$,P+1)
WEND
RETURN
DATA "A+=?","T[2]=?,B=?","T{ALL}=T{ALL}+?","ASSIGN ""A""=?,""B$""=&","PRINT (9)?,&,?:""##0.00""","PRINT (9)?,&,"
DATA "READ_DATA A,T[FNF(~)+1],B","READ (8)A,B$","WRITE (8,KEY=STR(?))?,&","EXECUTE ""A=?; PRINT (9)?"""
DATA "IF ?>2 THEN A=?,B+=? ELSE A=1,B=?","FOR I=1 TO 2; A+=?,B=?; NEXT I","SELECT B FROM 8 BEGIN & WHERE B+?>3; PRINT (9)B,?; NEXT RECORD"
DATA "A$=&,B$=&","A=FNNEXT+?","A=%TAX'Twice(FNNEXT)+?","READ_DATA A; B=%TAX'Rate()+FNNEXT+?; READ_DATA A"
DATA "LIST_BOX LOAD 10,?,&","DROP_BOX LOAD 20,?,&","LIST_BOX LOAD 60,?,&","LIST_BOX WRITE 10,?","LIST_BOX WRITE 10,&","DROP_BOX WRITE 20,?"
DATA "VARDROP_BOX WRITE 50,&","MULTI_LINE WRITE 30,&","CHECK_BOX WRITE 40,&","C=60; C'CurrentItem=?","C=10; C'Item=?; PRINT (9)C'ItemText$"
DATA "C=10; PRINT (9)C'ItemCount,C'CurrentItem,C'Value$","C=20; PRINT (9)C'ItemCount,C'CurrentItem,C'Text$","LIST_BOX READ 10,A$; PRINT (9)A$"
DATA "LIST_BOX READ 10,A; PRINT (9)A","LIST_BOX READ 60,A$; PRINT (9)A$","MULTI_LINE READ 30,A$; PRINT (9)A$","CHECK_BOX READ 40,A$; PRINT (9)A$"
DATA "GRID WRITE 70,?,?,&","GRID LOAD 70,0,?,""N,1,0;""","GRID GOTO 70,?,?","GRID CLEAR 70,?,?","G=70; G'Column=?,G'Row=?; PRINT (9)G'Value$,G'CellType$"
DATA "G=70; G'SortColumn=?","G=70; G'DeleteRow=?","G=70; G'Value$=&",""
DATA "0","1","1","2","2","3","4","-1","1.5","A","B","T[2]","FNF(~)","FNF(~)","FNREAD(~)","FNNEXT","A++","LEN(&)",""
DATA "A$","B$","""Nut""","""Saw""","""A/B""","""12""","STR(FNF(~))","MID(B$,1,20)",""
