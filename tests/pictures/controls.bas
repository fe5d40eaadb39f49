! All kinds of controls side by side, also disabled and with their own colours
MENU_BAR 100,"[&File,&Edit],F:[&New=1,&Open=2,,E&xit=3],E:[&Copy=2]"
PRINT 'CS',@(2,1),"Name",@(2,2),"Notes",
MULTI_LINE 1,@(10,1,20,1); MULTI_LINE WRITE 1,"Miller & Sons"
MULTI_LINE 2,@(10,2,20,4); MULTI_LINE WRITE 2,"Delivered in two parts. The second one waits for the bolts from Leeds and nuts gypsy."
PRINT @(32,1),"Delivered",@(32,2),"in two parts.",@(32,3),"The second",@(32,4),"waits gypsy",
DROP_BOX 3,@(46,1,14,6); DROP_BOX LOAD 3,"Cash|30 days|"; DROP_BOX WRITE 3,"Cash"
VARDROP_BOX 4,@(62,1,14,6); VARDROP_BOX LOAD 4,"Cash|30 days|"; VARDROP_BOX WRITE 4,"Other"
LIST_BOX 5,@(46,2,14,4); LIST_BOX LOAD 5,"one|two|three|four|five|"; LIST_BOX WRITE 5,"two"
VARLIST_BOX 6,@(62,2,14,4); VARLIST_BOX LOAD 6,"one|two|three|four|five|"; VARLIST_BOX WRITE 6,"two"
LIST_BOX 7,@(2,7,28,5),OPT="r",FORMAT="[No]8 [Article]10 [Price]8R"
LIST_BOX LOAD 7,"1001"+SEP+"Bolt"+SEP+"0.25|1002"+SEP+"Nut"+SEP+"0.12|1003"+SEP+"Washer"+SEP+"0.03|1004"+SEP+"Desk"+SEP+"149.00|1005"+SEP+"Chair"+SEP+"49.00|1006"+SEP+"Lamp"+SEP+"19.00|"
LIST_BOX WRITE 7,2
LIST_BOX 8,@(32,7,18,5),OPT="e",SEP="/"; LIST_BOX LOAD 8,0,"Articles/Bolts"; LIST_BOX LOAD 8,0,"Articles/Nuts"; LIST_BOX LOAD 8,0,"Customers/Bath"; LIST_BOX LOAD 8,0,"Orders/1"; C=8; C'Expanded=-1
GRID 9,@(52,7,26,5),SEP="|",FORMAT="[Article](DropBox:A)10L [No](Normal:N)6R [OK](CheckBox:S)4C"; GRID LOAD 9,0,0,"Bolt|12|1;Nut|7|0;Desk|1|0;"
MULTI_LINE 10,@(2,13,12,1); MULTI_LINE WRITE 10,"Below grid"
CHECK_BOX 11,@(16,13,10,1)="&Paid"; CHECK_BOX ON 11; CHECK_BOX 12,@(28,13,12,1)="&Letters"
RADIO_BUTTON 13:1,@(42,13,10,1)="&One"; RADIO_BUTTON 13:2,@(54,13,10,1)="&Two"; RADIO_BUTTON ON 13:1
BUTTON 14,@(2,15,12,2)="&Save"; BUTTON 15,@(16,15,12,1)="&Small"; BUTTON 16,@(30,15,12,1.5)="F&lat",OPT="F"; BUTTON 17,@(44,15,4,1)="..."
H_SCROLLBAR 18,@(50,15,20,1); V_SCROLLBAR 19,@(74,13,2,5)
MULTI_LINE 31,@(2,18,12,1); MULTI_LINE WRITE 31,"Disabled"; MULTI_LINE DISABLE 31
MULTI_LINE 32,@(16,18,12,1); MULTI_LINE WRITE 32,"Red"; C=32; C'TextColour$="RED"; MULTI_LINE DISABLE 32
MULTI_LINE 33,@(30,18,12,1); MULTI_LINE WRITE 33,"On yellow"; C=33; C'BackColour$="YELLOW"; MULTI_LINE DISABLE 33
BUTTON 34,@(44,18,12,1)="Disabled"; BUTTON DISABLE 34
BUTTON 35,@(58,18,12,1)="Blue"; C=35; C'BackColour$="BLUE"; C'TextColour$="WHITE"; BUTTON DISABLE 35
CHECK_BOX 36,@(2,19,10,1)="Off"; CHECK_BOX DISABLE 36
CHECK_BOX 37,@(16,19,10,1)="Green"; C=37; C'TextColour$="GREEN"; CHECK_BOX DISABLE 37
DROP_BOX 38,@(30,19,12,4); DROP_BOX LOAD 38,"Cash|"; DROP_BOX WRITE 38,"Cash"; C=38; C'BackColour$="CYAN"; DROP_BOX DISABLE 38
LIST_BOX 39,@(2,20.5,14,3); LIST_BOX LOAD 39,"one|two|three|"; LIST_BOX WRITE 39,"two"; C=39; C'BackColour$="YELLOW"; C'TextColour$="RED"; LIST_BOX DISABLE 39
LIST_BOX 40,@(18,20.5,14,3); LIST_BOX LOAD 40,"one|two|three|"; LIST_BOX WRITE 40,"two"; LIST_BOX DISABLE 40
GRID 41,@(34,20.5,20,3),SEP="|",FORMAT="[Article](Normal)10L [No](Normal:N)6R"; GRID LOAD 41,0,0,"Bolt|12;Nut|7;"; GRID DISABLE 41
LIST_BOX 42,@(56,20.5,14,3),OPT="e",SEP="/"; LIST_BOX LOAD 42,0,"Articles/Bolts"; LIST_BOX LOAD 42,0,"Customers"; LIST_BOX DISABLE 42
PRINT 'MN24'(DEF 30,-20,0),'MN24'(0,"Ready"),'MN24'(1,"Mary"),
SET_FOCUS 1
INPUT *
