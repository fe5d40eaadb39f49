! terminals: window remote
! Buttons, clicks and menus in a grid always apply to the row that the user has chosen.
! user: cell 1,2
! user: heading 2
! user: click 4,15
! user: edit 1,10
! user: type Xenia
! user: key Enter
! user: cell 3,11
! user: cell 1,9
! user: cell Shift+2,10
! user: key Ctrl+c
! user: click 42,18
! user: key Ctrl+v
! user: click 4,15
! user: click 3,2
! user: click Shift+3,5
! user: click Shift+3,3
! user: key F1
! user: click 3,1
! user: key Shift+Down
! user: key Shift+Down
! user: key Shift+Up
! user: key F1
! user: click 3,1
! user: key Ctrl+Down
! user: key Ctrl+Down
! user: key Space
! user: key F1
! user: click 3,1
! user: key Ctrl+Down
! user: key Ctrl+Space
! user: key F1
! user: click 42,3
! user: click 42,5
! user: key F1
GRID 10,@(2,1,60,13),SEP=",",FORMAT="[Name]20L [Amount]10R (Button)[Go]8"; G=10; G'Column=0; G'SortOnHdrClick=1
GRID LOAD 10,0,0,"Adams,500,;Miller,900,;Smith,100,;"; BUTTON 20,@(2,15,10,1)="&Pay"; MULTI_LINE 30,@(40,17,30,4)
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=20
GRID FIND 10,1,G'CurrentRow,A$; PRINT A$," is paid" ! => Miller is paid
GRID READ 10,X,Y,A$; PRINT X,Y                      ! =>  2-1

! The last visible row is cut off by the edge. A click doesn't scroll it, so that a double click reaches it, and a button
! works immediately.
T$=""; FOR I=1 TO 50; T$=T$+"N"+STR(I)+","+STR(-I:"##0.00-")+",;"; NEXT; GRID LOAD 10,0,0,T$
FOR I=1 TO 2; OBTAIN @(0,20),K$; GRID READ 10,X,Y,A$; PRINT X,Y,A$; NEXT
! =>  1 10Xenia
! =>  3 11
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=20
MULTI_LINE READ 30,A$; PRINT REPLACE(REPLACE(A$,$09$,"/"),SEP,"/") ! => N9/-9.00/Xenia/-10.00
GRID REMOVE 10

! In lists, Shift extends the selection from its start, and Ctrl with an arrow key moves without selecting.
LIST_BOX 11,@(1,1,20,8),OPT="#"; LIST_BOX LOAD 11,"Ant|Bee|Cat|Cow|Dog|Eel|"
LIST_BOX 12,@(40,1,20,4.75); LIST_BOX LOAD 12,"Ant|Bee|Cat|Cow|Dog|Eel|"
FOR I=1 TO 4; REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=1; LIST_BOX READ 11,A$; PRINT A$; NEXT
! => Bee|Cat|
! => Ant|Bee|
! => Ant|Cat|
! => Ant|Bee|
! There is nothing to select below the last row.
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=1; LIST_BOX READ 12,A$; PRINT A$ ! => Cat
