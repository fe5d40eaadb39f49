! terminals: window remote
! Undo: pasting and the typing after it are two steps. The letter that opened a grid cell belongs to the entry of that
! cell.
! user: paste name.txt
! user: type xy
! user: key Ctrl+z
! user: key F4
! user: type 12.5
! user: key Ctrl+z
! user: type 7
! user: key F4
MULTI_LINE 1,@(0,0,20,1); SET_FOCUS 1
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=4
MULTI_LINE READ 1,A$; PRINT A$ ! => Smith
GRID 10,@(0,2,40,8); G=10; G'Row=0; G'Column=1; G'CellFormat$="##0.00"; SET_FOCUS 10
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=4
GRID FIND 10,1,1,A$; PRINT A$ ! => 7.00
