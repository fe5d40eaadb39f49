! terminals: window remote
! A letter typed in a drop-down cell chooses an item, and leaving the cell by any key keeps it.
! user: type n
! user: key Alt+s
! user: type b
! user: key Escape
! user: key Alt+s
GRID 10,@(0,0,40,8); BUTTON 11,@(50,1,10,2)="&Save"
G=10; G'Row=0; G'Column=1; G'CellType$="DropBox"; G'Text$="Bolt;Nut;Washer;"
FOR I=1 TO 2; SET_FOCUS 10; H$=""
REPEAT; OBTAIN @(0,20),K$; H$=H$+STR(CTL)+" "; UNTIL CTL<>10
GRID FIND 10,1,1,A$; PRINT H$,A$; NEXT
! => 10 11 Nut
! => 11 Nut
