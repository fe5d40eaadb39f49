! A dialog with all kinds of controls and the coloured text of an old program, above a form
MENU_BAR 100,"[&Order,&Edit],O:[&New=1,&Open=2,,E&xit=3],E:[&Copy=2]"
PRINT 'CS',@(2,1),'YELLOW',"Customer",'WHITE',@(2,2),"Total",'GREEN'," 12.50",'CYAN'," ok",'WHITE',
MULTI_LINE 1,@(12,1,20,1); MULTI_LINE WRITE 1,"Miller"
PRINT 'DIALOGUE'(10,4,60,17,"Order 1003"),'CS',@(1,1),"Name",@(1,2),"Amount",@(1,3),'RED',"Too low",'WHITE',
MULTI_LINE 11,@(10,1,20,1); MULTI_LINE WRITE 11,"ABCDEFGHIJKLMNOPQRST"; MULTI_LINE 12,@(10,2,12,1),FORMAT="###,##0.00-"; C=12; C'Value=-1234.5
CHECK_BOX 13,@(35,1,18,1)="&Paid"; RADIO_BUTTON 14:1,@(35,2,8,1)="&One"; RADIO_BUTTON 14:2,@(45,2,8,1)="&Two"; RADIO_BUTTON ON 14:2
DROP_BOX 15,@(35,3,18,6); DROP_BOX LOAD 15,"Cash|30 days net and more|"; DROP_BOX WRITE 15,"Cash"
GRID 16,@(1,5,56,5),SEP="|",FORMAT="[Article](DropBox:A)16L [Number](Normal:N)10R [Sent](CheckBox:S)8C [Note](Multi_line)18L"; G=16; G'Row=0; G'Column=1; G'Text$="Bolt;Nut;"
GRID LOAD 16,0,0,"Bolt|12|1|a long note of more;Nut|7|0|short;"
BUTTON 17,@(1,11,10,1)="&Flat",OPT="F"; BUTTON 18,@(13,11,10,1.5)="Save"; BUTTON 19,@(25,11,4,1)="..."
LIST_BOX 20,@(35,11,20,3); LIST_BOX LOAD 20,"one|two|three|four|"; LIST_BOX WRITE 20,"two"
V_SCROLLBAR 21,@(56,11,1,3); PRINT @(1,13),'BR'," Bar in reverse ",'ER',
INPUT @(1,14),"Choice: ",A$
