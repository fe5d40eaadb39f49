! terminals: window remote
! Typing replaces a value that the program has written to a field, whether before or after SET_FOCUS.
! user: type bolt
! user: key Enter
! user: type 99
! user: key Tab
! user: key F4
MULTI_LINE 101,@(0,1,16,1); MULTI_LINE 102,@(0,3,16,1),FORMAT="#,###,##0.00"; SET_FOCUS 101
REPEAT; OBTAIN @(0,20),K$; V=CTL; IF V=101 THEN SET_FOCUS 102; MULTI_LINE WRITE 102,1250
UNTIL V=4
MULTI_LINE READ 102,A$; PRINT A$ ! => 99.00

! A program reads a field after each letter and writes it back: typing continues, in capitals, or as a number.
! user: type bolt
! user: key Left
! user: type x
! user: key Tab
! user: type 12.5
! user: key F4
MULTI_LINE REMOVE 101; MULTI_LINE REMOVE 102
MULTI_LINE 101,@(0,1,16,1),OPT="A"; MULTI_LINE 102,@(0,3,16,1),FORMAT="##0.00",OPT="A"; SET_FOCUS 101
REPEAT; OBTAIN @(0,20),K$; V=CTL
IF V=101 THEN MULTI_LINE READ 101,A$; MULTI_LINE WRITE 101,UPPER(A$)
IF V=102 THEN MULTI_LINE READ 102,B$; MULTI_LINE WRITE 102,NUM(B$)
UNTIL V=4
MULTI_LINE READ 101,A$; MULTI_LINE READ 102,B$; PRINT A$,NUM(B$) ! => BOLXT 12.5

! The same with a list of suggestions
! user: type mi
! user: type l
! user: key F4
MULTI_LINE REMOVE 101; MULTI_LINE REMOVE 102
VARDROP_BOX 103,@(0,1,16,5),OPT="A"; SET_FOCUS 103
REPEAT; OBTAIN @(0,20),K$; V=CTL
IF V=103 THEN VARDROP_BOX READ 103,A$; VARDROP_BOX LOAD 103,"Miller|Mills|"; VARDROP_BOX WRITE 103,A$
UNTIL V=4
VARDROP_BOX READ 103,A$; PRINT A$ ! => mil

! A click on a number with thousands separators leads to the digit under the mouse.
! user: click 6,1
! user: key Backspace
! user: type 5
! user: key Tab
! user: drag 3,1 6,1
! user: type 300
! user: key Tab
VARDROP_BOX REMOVE 103; MULTI_LINE 101,@(1,1,14,1),FORMAT="#,###,##0.00"; MULTI_LINE 102,@(1,3,20,1)
FOR I=1 TO 2; MULTI_LINE WRITE 101,"1250"; SET_FOCUS 102; OBTAIN @(0,20),K$; MULTI_LINE READ 101,A$; PRINT A$,; NEXT; PRINT ! => 1255.001300.00
MULTI_LINE REMOVE 101; MULTI_LINE REMOVE 102; SET_FOCUS 0

! The decimal point also keeps its place in INPUT.
! user: key Left
! user: key Left
! user: key Backspace
! user: type 5
! user: key Enter
N=1250
OBTAIN EDIT @(0,20),N:"#,###,##0.00"; PRINT N ! =>  1255

! A click next to the fields doesn't change the focus; one on the line of INPUT does.
! user: type ab
! user: click 40,5
! user: type c
! user: click 3,20
! user: type typed
! user: key Enter
MULTI_LINE 104,@(0,1,16,1); SET_FOCUS 104
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=0
MULTI_LINE READ 104,A$; PRINT A$,"/",K$ ! => abc/typed

! Pasting a date that a double click in a letter has copied; and a calendar that opens in the current year by default.
! user: paste date.txt
! user: key Enter
! user: type 1502
! user: key Shift+F2
! user: key Enter
! user: key Enter
MULTI_LINE 105,@(0,7,16,1),FORMAT="00/00/0000",ATTR="[Calendar]CALENDAR=YES;DTE=DD/MM/YYYY"; SET_FOCUS 105
OBTAIN @(0,20),K$; MULTI_LINE READ 105,A$; PRINT A$ ! => 15022027
MULTI_LINE WRITE 105,""; SET_FOCUS 105
OBTAIN @(0,20),K$; MULTI_LINE READ 105,A$; IF A$="1502"+DTE(0:"%Yd") THEN PRINT "this year" ! => this year

! Shortcuts can be non-ASCII letters, too.
! user: key Alt+ä
BUTTON 106,@(30,1,10,1)="&Ändern"; OBTAIN @(0,20),K$; PRINT CTL ! =>  106

! Typing replaces the right digits in a grid cell, too.
! user: key Enter
! user: key Home
! user: key Right
! user: key Right
! user: key Backspace
! user: key Enter
! user: key Enter
! user: key Home
! user: key Right
! user: key Right
! user: key Right
! user: key Right
! user: key Right
! user: key Right
! user: key Backspace
! user: type 3
! user: key Enter
! user: type 15
! user: key Ctrl+z
! user: key Ctrl+z
! user: key Enter
! user: key Enter
! user: key End
! user: key Left
! user: key Left
! user: key Backspace
! user: type 5
! user: key Enter
GRID 110,@(0,9,60,8); G=110; G'ColumnsWide=1; G'RowsHigh=1; G'Column=1; G'Row=1; G'CellFormat$="00/00/0000"; SET_FOCUS 110
GRID WRITE 110,1,1,"15022027"; GOSUB CELL ! => 10022027
GRID WRITE 110,1,1,"15022027"; GOSUB CELL ! => 15032027
GRID WRITE 110,1,1,""; GOSUB CELL         ! =>
G'CellFormat$="#,###,##0.00"; GRID WRITE 110,1,1,"1250"; GOSUB CELL ! => 1255.00
END
CELL:
OBTAIN @(0,20),K$; GRID FIND 110,1,1,A$; PRINT A$; RETURN
