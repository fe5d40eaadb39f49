! Enters the lines of orders in a grid, as in a spreadsheet: VLTTERM=window ./run examples/order_lines.bas
! The first letter chooses an article, Tab moves to the next cell, and each entry updates the amounts.

SET_PARAM 'F4'                                  ! closing the window sets CTL to 4, as F4 does
ORDERS=11,CUSTOMER_BOX=12,DATE_BOX=13,LINES=10,NEW_BUTTON=41,OPEN_BUTTON=42,SAVE_BUTTON=43,EXIT_ITEM=49
PRICES$=";Bolt M8=0.25;Nut M8=0.12;Screw M4=0.07;Washer=0.03"

! An order, with the fields of its record as properties. Its methods are subroutines further down, which use the
! properties like variables and get their arguments by ENTER. If the program runs a second time at the prompt, the class
! exists already, and ERR= skips its definition.
DEF CLASS "Order",ERR=OPEN_FILE
PROPERTY Number$,Customer$,Date$,Lines$
METHOD Read(WANTED$) READ_ORDER
METHOD Save() SAVE_ORDER
END_DEF

OPEN_FILE:
OPEN (1,ERR=MAKE_FILE)"order_lines"

FORM:
PRINT 'CS',
DROP_BOX ORDERS,@(12,1,34,8),NAME="Order"
MULTI_LINE CUSTOMER_BOX,@(12,3,34,1),NAME="Customer"
MULTI_LINE DATE_BOX,@(54,3,12,1),NAME="Date"
COLUMNS$="[Article](DropBox:ART)26L [Number](Normal:NUM)9R [Price](Normal:PRICE)10R "
COLUMNS$=COLUMNS$+"[Amount](Normal:AMOUNT)12R [Sent](CheckBox:SENT)7C"
GRID LINES,@(2,5,76,11),SEP=",",FORMAT=COLUMNS$,NAME="Lines",ERR=NO_GRID
BUTTON NEW_BUTTON,@(12,19,12,1.5)="&New"
BUTTON OPEN_BUTTON,@(26,19,12,1.5)="O&pen"
BUTTON SAVE_BUTTON,@(40,19,12,1.5)="&Save",OPT="*"
MENU_BAR 100,"[&Order],O:[&New=41,&Open=42,&Save=43,,E&xit=49]"
PRINT @(2,1),"Order",@(2,3),"Customer",@(48,3),"Date",@(52,17),"Total",

LINES'TabMode=2
LINES'EnterMode=2
LINES'Column$="ART"
LINES'Text$="Bolt M8;Nut M8;Screw M4;Washer;"
LINES'Column$="NUM"
LINES'CellFormat$="#####0"
LINES'Column$="PRICE"
LINES'CellFormat$="###,##0.00"
LINES'Column$="AMOUNT"
LINES'CellFormat$="-###,##0.00"
LINES'Lock=1
GOSUB LIST_ORDERS
GOSUB NEW_ORDER

REPEAT
  OBTAIN @(0,22),KEY$
  EVENT=CTL
  PRINT @(0,21),'CL',@(0,22),'CL',
  IF EVENT=LINES THEN GOSUB LINE_CHANGED
  IF EVENT=NEW_BUTTON THEN GOSUB NEW_ORDER
  IF EVENT=OPEN_BUTTON THEN GOSUB OPEN_ORDER
  IF EVENT=SAVE_BUTTON THEN GOSUB SAVE_FORM
UNTIL EVENT=4 OR EVENT=EXIT_ITEM
DROP OBJECT ORDER
PRINT 'CS',
END

! These functions return the value of a cell in the current row, as a string and as a number.
DEF FNCELL$(LOCAL NAME$)
  LINES'Column$=NAME$
  RETURN LINES'Value$
END_DEF
DEF FNNUMBER(LOCAL NAME$)
  LINES'Column$=NAME$
  RETURN LINES'Value
END_DEF

DEF FNPRICE(LOCAL ARTICLE$)
  LOCAL PLACE
  PLACE=POS(";"+ARTICLE$+"="=PRICES$)
  IF PLACE=0 THEN RETURN 0
  RETURN NUM(REPLACE(PRICES$(PLACE+LEN(ARTICLE$)+2,4),".",MID(STR(1.5),2,1)))  ! also with a decimal comma
END_DEF

! After each entry: an article sets its price, and the last row gets a new one below it as soon as it has an article.
! Enter moves to the next row.
LINE_CHANGED:
GRID READ LINES,COLUMN,ROW,VALUE$,KEY$
IF ROW>0 THEN {
  LINES'Row=ROW
  LINES'Column=COLUMN
  IF LINES'Column$="ART" THEN {
    LINES'Column$="PRICE"
    LINES'Value=FNPRICE(VALUE$)
  }
  AMOUNT=FNNUMBER("NUM")*FNNUMBER("PRICE")
  LINES'Column$="AMOUNT"
  LINES'Value=AMOUNT
  IF FNCELL$("ART")<>"" AND ROW=LINES'RowsHigh THEN LINES'RowsHigh=ROW+1
  GOSUB SHOW_TOTAL
}
IF KEY$=$0D$ AND ROW<LINES'RowsHigh THEN GRID GOTO LINES,COLUMN,ROW+1
RETURN

SHOW_TOTAL:
TOTAL=0
FOR I=1 TO LINES'RowsHigh
  LINES'Row=I
  TOTAL=TOTAL+FNNUMBER("AMOUNT")
NEXT I
PRINT @(57,17),TOTAL:"-###,##0.00",
RETURN

NEW_ORDER:
IF ORDER<>0 THEN DROP OBJECT ORDER
ORDER=NEW("Order")
ORDER'Date$=DTE(0:"%Dz/%Mz/%Y")
SHOW_ORDER:
CUSTOMER_BOX'Value$=ORDER'Customer$
DATE_BOX'Value$=ORDER'Date$
GRID LOAD LINES,0,0,ORDER'Lines$
LINES'RowsHigh=LINES'RowsHigh+1
SET_FOCUS CUSTOMER_BOX
GOTO SHOW_TOTAL

OPEN_ORDER:
CHOSEN$=""
DROP_BOX READ ORDERS,CHOSEN$,ERR=*NEXT
IF CHOSEN$="" THEN {
  PRINT @(12,21),"Choose an order first.",
  SET_FOCUS ORDERS
  RETURN
}
ORDER'Read(CHOSEN$(1,4))
GOTO SHOW_ORDER

SAVE_FORM:
ORDER'Customer$=CUSTOMER_BOX'Value$
ORDER'Date$=DATE_BOX'Value$
IF ORDER'Customer$="" THEN {
  PRINT @(12,21),"An order needs a customer.",
  SET_FOCUS CUSTOMER_BOX
  RETURN
}
TEXT$=""
FOR I=1 TO LINES'RowsHigh
  LINES'Row=I
  IF FNCELL$("ART")<>"" THEN {
    TEXT$=TEXT$+FNCELL$("ART")+","+FNCELL$("NUM")+","+FNWITH_POINT$(FNNUMBER("PRICE"))+","
    TEXT$=TEXT$+FNWITH_POINT$(FNNUMBER("AMOUNT"))+","+FNCELL$("SENT")+";"
  }
NEXT I
ORDER'Lines$=TEXT$
ORDER'Save()
PRINT @(12,21),"Order ",ORDER'Number$," is saved.",

LIST_ORDERS:
LIST$=""
SELECT NUMBER$,NAME$ FROM 1 BEGIN ""
  LIST$=LIST$+NUMBER$+" "+NAME$+"|"
NEXT RECORD
DROP_BOX LOAD ORDERS,LIST$
RETURN

! Amounts in the file have a decimal point, also if the user works with a decimal comma.
DEF FNWITH_POINT$(LOCAL AMOUNT)=REPLACE(STR(AMOUNT),MID(STR(1.5),2,1),".")

READ_ORDER:
ENTER WANTED$
READ (1,KEY=WANTED$)Number$,Customer$,Date$,Lines$
RETURN

! A new order gets the next number. If another user has just used it, WRITE goes to DOM=, and the next one is tried.
SAVE_ORDER:
IF Number$<>"" THEN {
  WRITE (1,KEY=Number$)Number$,Customer$,Date$,Lines$
  RETURN
}
NEXT_NUMBER:
LAST$="1000"
LAST$=KEL(1,ERR=*NEXT)
LAST$=STR(NUM(LAST$)+1:"0000")
WRITE (1,KEY=LAST$,DOM=NEXT_NUMBER)LAST$,Customer$,Date$,Lines$
Number$=LAST$
RETURN

MAKE_FILE:
KEYED "order_lines",4,0,-8000
OPEN (1)"order_lines"
WRITE (1,KEY="1001")"1001","Adams & Sons","02/11/2026","Bolt M8,100,0.25,25,1;Nut M8,100,0.12,12,0;"
GOTO FORM

NO_GRID:
PRINT "The grid for the order lines needs a window: VLTTERM=window ./run examples/order_lines.bas"
