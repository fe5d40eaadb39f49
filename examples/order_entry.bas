! Enters orders in overlapping text windows, with input masks, function keys and a list to choose from:
!
!   ./run examples/order_entry.bas      on a terminal with cursor keys
!
!   F2  customers     F3  save the order     F4  exit

DIM CUSTOMER$[1:6]
CUSTOMER$[1]="Adams & Sons",CUSTOMER$[2]="Baker Ltd",CUSTOMER$[3]="Clarke and Daughter"
CUSTOMER$[4]="Dumont SA",CUSTOMER$[5]="Eriksson AB",CUSTOMER$[6]="Fischer GmbH"
ORDER=1001

NEW_ORDER:
NAME$="",DAY$="",ROW=0,TOTAL=0
PRINT 'CS',@(8,0),"Orders",@(8,22),"F2 Customers   F3 Save   F4 Exit",
PRINT 'WINDOW'(8,2,64,20,"Order "+STR(ORDER)),'CS',
PRINT @(1,1),"Customer",@(1,2),"Delivery",
PRINT @(1,4),'BU',"Item                      Number      Price       Amount",'EU',
PRINT @(1,16),"Total",

CUSTOMER:
OBTAIN EDIT (0,24)@(11,1),NAME$
IF CTL=2 THEN GOSUB PICK; GOTO CUSTOMER
IF CTL=3 OR CTL=4 THEN GOTO LEAVE_FORM

DELIVERY:
OBTAIN @(11,2),DAY$:"00-00-0000"
IF CTL=2 THEN GOSUB PICK; PRINT @(11,1),PAD(NAME$,24),; GOTO DELIVERY
IF CTL=4 THEN GOTO LEAVE_FORM

ITEM:
OBTAIN (0,24)@(1,6+ROW),ITEM$
IF CTL=4 THEN GOTO LEAVE_FORM
IF CTL=3 OR ITEM$="" THEN GOTO SAVE
OBTAIN @(27,6+ROW),NUMBER:"##0"
OBTAIN @(35,6+ROW),PRICE:"#,##0.00"
TOTAL+=NUMBER*PRICE
PRINT @(43,6+ROW),NUMBER*PRICE:"-#,###,##0.00",@(42,16),TOTAL:"-##,###,##0.00",
ROW++
IF ROW<9 THEN GOTO ITEM

SAVE:
PRINT 'WINDOW'(24,9,32,5,"Save"),'CS',@(1,1),"Save this order? (Y/N) ",
OBTAIN (0,1)ANSWER$
PRINT 'POP','POP',
IF UPPER(ANSWER$)="Y" THEN ORDER++
GOTO NEW_ORDER

LEAVE_FORM:
PRINT 'POP','CS',"Goodbye"
END

! While the list is open, the cursor keys set CTL to 101 and 102.
PICK:
PRINT 'WINDOW'(30,5,26,8,"Customers"),'CS','EW','EE','CURSOR'("OFF"),
DEFCTL -1011=101
DEFCTL -1012=102
PLACE=1
REPEAT
FOR I=1 TO 6
IF I=PLACE THEN PRINT 'BR',
PRINT @(0,I-1),PAD(" "+CUSTOMER$[I],24),'ER',
NEXT I
OBTAIN KEY$
KEY=CTL
IF KEY=101 AND PLACE>1 THEN PLACE--
IF KEY=102 AND PLACE<6 THEN PLACE++
UNTIL KEY=0 OR KEY=4
IF KEY=0 THEN NAME$=CUSTOMER$[PLACE]
DEFCTL -1011=*
DEFCTL -1012=*
PRINT 'BE','CURSOR'("ON"),'POP',
RETURN
