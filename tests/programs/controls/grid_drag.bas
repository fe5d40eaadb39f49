! terminals: window remote
! Cells are dragged to another grid, and the program learns which cell was dropped on which.
GRID 11,@(45,0,30,10); B=11; B'ColumnsWide=2; B'RowsHigh=2
GRID 10,@(0,0,40,10),SEP=","; GRID LOAD 10,0,0,"a,b;c,d;"; A=10
DROP 10 TO 11 RETURN 500
! user: cell 1,2
! user: drag cell 1,2 11:2,1
OBTAIN @(0,20),K$; PRINT CTL,A'DraggedRow,A'DraggedColumn ! =>  500 2 1
PRINT B'DroppedOnRow,B'DroppedOnColumn                 ! =>  1 2

! A cell can also be dragged from a grid that allows only one selected cell.
A'MultiSelect=0
! user: drag cell 10:2,1 11:1,2
OBTAIN @(0,20),K$; PRINT CTL,A'DraggedRow,A'DraggedColumn ! =>  500 1 2

! A sorted column stays marked as sorted if another one is dropped before it, and if it is moved itself.
GRID 12,@(0,11,44,8),FORMAT="[Article]10 [Price]10 [Stock]10"; C=12; C'SwapEnabled=1; C'Sort=-2
! user: drag cell 3,-1 1,-1
! user: key F4
OBTAIN @(0,20),K$; PRINT C'Sort                       ! => -3
! user: drag cell 3,-1 1,-1
! user: key F4
OBTAIN @(0,20),K$; PRINT C'Sort                       ! => -2
