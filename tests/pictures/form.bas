! A typical form: a column of fields, some of them filled in, a list and buttons
MENU_BAR 100,"[&Order,&Edit,&View],O:[&New=1],E:[&Copy=2],V:[&All=3]"
PRINT 'CS',@(2,1),"Order",@(2,3),"Customer",@(2,4),"Street",@(2,5),"Town",@(2,6),"Phone",
PRINT @(44,3),"Date",@(44,4),"Terms",@(44,5),"Clerk",@(44,6),"Limit",
MULTI_LINE 1,@(12,3,28,1); MULTI_LINE WRITE 1,"Clarke and Daughter, Grocers"
MULTI_LINE 2,@(12,4,28,1); MULTI_LINE WRITE 2,"14 High Street"
MULTI_LINE 3,@(12,5,28,1); MULTI_LINE WRITE 3,"York"
MULTI_LINE 4,@(12,6,14,1); MULTI_LINE 5,@(26,6,14,1); MULTI_LINE WRITE 5,"Gypsy quay, jy"
MULTI_LINE 6,@(52,3,10,1); MULTI_LINE WRITE 6,"31/12/2026"
DROP_BOX 7,@(52,4,16,6); DROP_BOX LOAD 7,"30 days net|Cash|"; DROP_BOX WRITE 7,"30 days net"
MULTI_LINE 8,@(52,5,10,1); MULTI_LINE WRITE 8,"1234567890"
MULTI_LINE 9,@(52,6,10,1),FORMAT="###,##0.00"; MULTI_LINE WRITE 9,"123456.78"
LIST_BOX 20,@(2,8,76,6),OPT="r",FORMAT="[No]8 [Article]30 [Number]10R [Price]12R [Amount]16R"
LIST_BOX LOAD 20,"1001"+SEP+"Bolt M8"+SEP+"10"+SEP+"0.25"+SEP+"2.50"+"|"+"1002"+SEP+"Nut M8"+SEP+"12"+SEP+"0.12"+SEP+"1.44"+"|"+"1003"+SEP+"Washer M8"+SEP+"100"+SEP+"0.03"+SEP+"3.00"+"|"
LIST_BOX WRITE 20,2
PRINT @(2,15),"No    Article       Number",
LIST_BOX 21,@(2,16,28,3); LIST_BOX LOAD 21,"1001  Bolt M8           10|1002  Nut M8            12|1003  Washer M8        100|"
MULTI_LINE 32,@(34,15,20,4); MULTI_LINE WRITE 32,"Delivered in two parts. The second one waits for the bolts from Leeds."
CHECK_BOX 40,@(58,15,10,1)="&Paid"; CHECK_BOX ON 40
CHECK_BOX 41,@(58,16,16,1)="Gets &letters"
RADIO_BUTTON 42:1,@(58,17,10,1)="In&voice"; RADIO_BUTTON ON 42:1
RADIO_BUTTON 42:2,@(58,18,10,1)="C&ash"
BUTTON 50,@(2,20,12,2)="&New"; BUTTON 51,@(16,20,12,2)="&Save"; BUTTON 52,@(30,20,12,2)="&Delete"; BUTTON DISABLE 52
PRINT 'MN24'(DEF 30,-20,0),'MN24'(0,"Order 1003 is open"),'MN24'(1,"Mary"),
SET_FOCUS 1
INPUT *
