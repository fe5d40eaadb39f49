! Orders with their lines in a grid, typed as in a spreadsheet: the first letter chooses an article, Tab goes on,
! and the amounts follow each entry. Grids need a window of the desktop.
!
!   VLTTERM=window ./run examples/order_lines.bas

OPEN (1,ERR=MAKE_FILE)"orders"
FORM:
DROP_BOX 11,@(12,1,34,8),NAME="Order"
MULTI_LINE 12,@(12,3,34,1),NAME="Customer"
MULTI_LINE 13,@(54,3,12,1),NAME="Date"
COLUMNS$="[Article](DropBox:ART)26L [Number](Normal:NUM)9R [Price](Normal:PRICE)10R "
COLUMNS$=COLUMNS$+"[Amount](Normal:AMOUNT)12R [Sent](CheckBox:SENT)7C"
GRID 10,@(2,5,76,11),SEP=",",FORMAT=COLUMNS$,NAME="Lines",ERR=NO_GRID
BUTTON 41,@(12,19,12,1.5)="&New"
BUTTON 42,@(26,19,12,1.5)="O&pen"
BUTTON 43,@(40,19,12,1.5)="&Save",OPT="*"
MENU_BAR 100,"[&Order],O:[&New=41,&Open=42,&Save=43,,E&xit=49]"
PRINT @(2,1),"Order",@(2,3),"Customer",@(48,3),"Date",@(52,17),"Total",

G=10; G'TabMode=2; G'EnterMode=2
G'Column$="ART"; G'Text$="Bolt M8;Nut M8;Screw M4;Washer;"
G'Column$="NUM"; G'CellFormat$="#####0"
G'Column$="PRICE"; G'CellFormat$="###,##0.00"
G'Column$="AMOUNT"; G'CellFormat$="###,##0.00"; G'Lock=1
PRICES$=";Bolt M8=0.25;Nut M8=0.12;Screw M4=0.07;Washer=0.03"
GOSUB LIST_ORDERS; GOSUB NEW_ORDER

REPEAT
OBTAIN @(0,22),KEY$
PRINT @(0,22),'CL',
SWITCH CTL
CASE 10; GRID READ 10,COLUMN,ROW,VALUE$,KEY$; IF ROW>0 THEN GOSUB LINE_CHANGED
IF KEY$=$0D$ AND ROW<G'RowsHigh THEN GRID GOTO 10,COLUMN,ROW+1   ! Enter goes on below
BREAK
CASE 41; GOSUB NEW_ORDER; BREAK
CASE 42; GOSUB OPEN_ORDER; BREAK
CASE 43; GOSUB SAVE_ORDER; BREAK
CASE 4; LEAVE=1; BREAK
CASE 49; LEAVE=1; BREAK
END_SWITCH
UNTIL LEAVE
PRINT 'CS',
END

! An article brings its price along, and the last line gets a successor as soon as it has one.
LINE_CHANGED:
G'Row=ROW; G'Column=COLUMN; CHANGED$=G'Column$
G'Column$="ART"; ARTICLE$=G'Value$
G'Column$="PRICE"
IF CHANGED$="ART" THEN G'Value$=PRICES$(POS(";"+ARTICLE$+"="=PRICES$)+LEN(ARTICLE$)+2,4)
PRICE=G'Value
G'Column$="NUM"; NUMBER=G'Value
G'Column$="AMOUNT"; G'Value=NUMBER*PRICE
IF ARTICLE$<>"" AND ROW=G'RowsHigh THEN G'RowsHigh=ROW+1

SHOW_TOTAL:
TOTAL=0; G'Column$="AMOUNT"
FOR I=1 TO G'RowsHigh; G'Row=I; TOTAL=TOTAL+G'Value; NEXT
PRINT @(58,17),TOTAL:"###,##0.00",
RETURN

NEW_ORDER:
NUMBER$="",LINES$=""
CUSTOMER$="",DATE$=DTE(0:"%Dz/%Mz/%Y")
SHOW_ORDER:
MULTI_LINE WRITE 12,CUSTOMER$; MULTI_LINE WRITE 13,DATE$
GRID LOAD 10,0,0,LINES$; G'RowsHigh=G'RowsHigh+1
SET_FOCUS 12
GOTO SHOW_TOTAL

OPEN_ORDER:
DROP_BOX READ 11,CHOSEN$,ERR=NOTHING_CHOSEN
READ (1,KEY=CHOSEN$(1,4))NUMBER$,CUSTOMER$,DATE$,LINES$
GOTO SHOW_ORDER
NOTHING_CHOSEN:
PRINT @(12,21),"Choose an order first.",; SET_FOCUS 11
RETURN

SAVE_ORDER:
MULTI_LINE READ 12,CUSTOMER$; MULTI_LINE READ 13,DATE$
IF CUSTOMER$="" THEN PRINT @(12,21),"An order needs a customer.",; SET_FOCUS 12; RETURN
LINES$=""
FOR I=1 TO G'RowsHigh; G'Row=I; G'Column$="ART"; IF G'Value$<>"" THEN GOSUB ADD_LINE
NEXT
IF NUMBER$="" THEN NUMBER$=STR(NUM(KEL(1,ERR=FIRST))+1:"0000")
WRITE (1,KEY=NUMBER$)NUMBER$,CUSTOMER$,DATE$,LINES$
PRINT @(12,21),"Order ",NUMBER$," is saved.",
LIST_ORDERS:
LIST$=""
SELECT N$,A$ FROM 1 BEGIN ""; LIST$=LIST$+N$+" "+A$+"|"; NEXT RECORD
DROP_BOX LOAD 11,LIST$
RETURN
FIRST:
NUMBER$="1001"; GOTO SAVE_ORDER

! In the file amounts have a point, also where people write a comma.
ADD_LINE:
LINES$=LINES$+G'Value$+","; G'Column$="NUM"; LINES$=LINES$+G'Value$+","
G'Column$="PRICE"; GOSUB ADD_AMOUNT; G'Column$="AMOUNT"; GOSUB ADD_AMOUNT
G'Column$="SENT"; LINES$=LINES$+G'Value$+";"
RETURN
ADD_AMOUNT:
X=G'Value; LINES$=LINES$+STR(INT(X))+"."+STR((X-INT(X))*100:"00")+","
RETURN

MAKE_FILE:
KEYED "orders",4,0,-8000
OPEN (1)"orders"
WRITE (1,KEY="1001")"1001","Adams & Sons","02/11/2026","Bolt M8,100,0.25,25.00,1;Nut M8,100,0.12,12.00,0;"
GOTO FORM

NO_GRID:
PRINT "Orders are typed into a grid, which needs a window: VLTTERM=window ./run examples/order_lines.bas"
