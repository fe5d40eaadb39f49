! Draws the price tag of the article that you choose with the cursor keys, and saves it as a picture:
!
!   VLTTERM=window ./run examples/price_tags.bas    with menus, message boxes and the drawing
!   ./run examples/price_tags.bas                   the same by keyboard, without the drawing

DIM NAME$[1:6],ICON$[1:6],PRICE[1:6]
NAME$[1]="Wall calendar",ICON$[1]="!Calendar",PRICE[1]=12.9
NAME$[2]="Desk clock",ICON$[2]="!Clock",PRICE[2]=34.5
NAME$[3]="Pocket calculator",ICON$[3]="!Calc",PRICE[3]=9.95
NAME$[4]="Telephone",ICON$[4]="!Telephone",PRICE[4]=59
NAME$[5]="Hard-cover book",ICON$[5]="!Book",PRICE[5]=24.8
NAME$[6]="Padlock, two keys",ICON$[6]="!Lock",PRICE[6]=17.25
LIST_WINDOW=2,TAG_WINDOW=3,ARTICLE=1,SAVED=0

MENU_BAR 100,"[&Tag],T:[&Save as a picture=101,&About=102,,E&xit=4]"
PRINT 'BLACK','_WHITE','DEFAULT','CS','MN24'(DEF 40,-20,0),'MN24'(0,"Up, Down: article   Enter: save   F4: exit"),
PRINT 'WINDOW'(2,2,30,10,LIST_WINDOW,"Articles"),'CURSOR'("OFF"),'EE',
! The cursor keys set CTL to 201 and 202.
DEFCTL -1011=201
DEFCTL -1012=202
PRINT 'PANEL'(36,2,40,14,TAG_WINDOW,OPT="h"),

SHOW_ARTICLE:
GOSUB DRAW_TAG
PRINT 'GOTO'(LIST_WINDOW),
FOR I=1 TO 6
IF I=ARTICLE THEN PRINT 'BR',
PRINT @(0,I),PAD(" "+NAME$[I],28),'ER',
NEXT I
PRINT 'MN24'(1,"Article "+STR(ARTICLE)+" of 6"),'MN24'(2,STR(SAVED)+" saved"),

NEXT_KEY:
OBTAIN KEY$
KEY=CTL
IF KEY=201 AND ARTICLE>1 THEN ARTICLE--; GOTO SHOW_ARTICLE
IF KEY=202 AND ARTICLE<6 THEN ARTICLE++; GOTO SHOW_ARTICLE
IF KEY=0 OR KEY=101 THEN GOSUB SAVE_TAG; GOTO SHOW_ARTICLE
IF KEY=102 THEN MSGBOX "Draws price tags and saves them as pictures.","Price tags","INFO"
IF KEY<>4 AND KEY<>-1999 THEN GOTO NEXT_KEY
MSGBOX "Exit?","Price tags","YESNO,?",ANSWER$
IF ANSWER$="NO" THEN GOTO NEXT_KEY
PRINT 'BE','CURSOR'("ON"),'DROP'(TAG_WINDOW),'DROP'(LIST_WINDOW),'CS',
QUIT

! The drawing covers the text, which terminals without graphics show instead. Coordinates are in units: 16 for a column.
DRAW_TAG:
PRICE$=STRIP(STR(PRICE[ARTICLE]:"##0.00"),"L")
PRINT 'GOTO'(TAG_WINDOW),'CS',@(4,3),NAME$[ARTICLE],@(4,5),PRICE$,
W=@X(40),H=@Y(14)
PRINT 'EG','PEN'(1,2,"BLUE"),'BRUSH'(2,"WHITE","RGB:255,232,160"),'RECTANGLE'(8,8,W-8,H-8,24),
PRINT 'PICTURE'(32,H/4,160,H*3/4,ICON$[ARTICLE],6),
PRINT 'FONT'("DejaVu Sans",1.4,"B"),'TEXT'(184,@Y(2),NAME$[ARTICLE]),
PRINT 'FONT'("DejaVu Serif",3.5,"B"),'TEXT'(184,@Y(4),PRICE$),
PRINT 'PEN'(1,1,"BLUE"),'LINE'(184,@Y(9),W-40,@Y(9)),
PRINT 'FONT'("DejaVu Sans",0.8,"I"),'TEXT'(184,@Y(10),"Price in euros, tax included"),'BG',
RETURN

SAVE_TAG:
FILE$=NAME$[ARTICLE]+".png"
GET_FILE WRITE FILE$,"","Save the tag","Pictures|*.png,","png"
IF FILE$="" THEN RETURN
PRINT 'GOTO'(TAG_WINDOW),
SETERR NO_PICTURE
SAVE CONTROL 0,FILE$
SETERR 0
SAVED++
RETURN
NO_PICTURE:
SETERR 0
MSGBOX "The tag could not be saved: "+MSG(ERR),"Price tags","!"
RETURN
