! terminals: window remote
! Grid entries that end in another way than by Enter, and cells that are opened without a change.
! user: type abc
! user: menu File/Save
! user: type def
! user: close
! user: type n
! user: type a
! user: key Enter
! user: part 1,2
! user: part 1,2
! user: part 1,2
! user: key Down
! user: key Enter
! user: edit 1,1
! user: cell 2,1
! user: type 5
! user: key Backspace
! user: key Enter
GRID 10,@(0,0,70,12); C=10; C'ColumnsWide=2; C'RowsHigh=3
MENU_BAR 100,"[&File],F:[&Save=42]"; SET_FOCUS 10
FOR I=1 TO 2
OBTAIN @(0,20),K$; V=CTL; GRID READ 10,X,Y,A$; OBTAIN @(0,20),K$; PRINT V,CTL,A$
NEXT
! =>  10 42abc
! =>  10-1999def

C'Row=0; C'Column=1; C'CellType$="DropBox"; C'Text$="Bolt;Nut;Nail;"
OBTAIN @(0,20),K$; GRID READ 10,X,Y,A$; PRINT A$ ! => Nail

! A click on the arrow opens the list, the next one closes it, and the one after that opens it again.
OBTAIN @(0,20),K$; GRID READ 10,X,Y,A$; PRINT Y," ",A$ ! =>  2 Bolt

! If the user hasn't typed a number, the cell stays empty.
C'CellType$="Normal"; C'CellFormat$="##0.00"; GRID WRITE 10,1,1,""
FOR I=1 TO 2; OBTAIN @(0,20),K$; GRID READ 10,X,Y,A$; GRID FIND 10,1,1,B$; PRINT X,"<"+A$+B$+">"; NEXT
! =>  1<>
! =>  2<>

! Dates with a mask are sorted as dates.
GRID REMOVE 10; GRID 10,@(0,0,70,12); C=10; C'Column=1; C'Row=0; C'CellFormat$="00/00/0000"; C'SortColFmt$="DMY"
GRID LOAD 10,0,0,"31/12/2025;01/02/2026;15/06/2024;02/01/2026;"; C'Sort=1
FOR I=1 TO 4; GRID FIND 10,1,I,A$; PRINT A$," ",; NEXT; PRINT ""
! => 15062024 31122025 02012026 01022026

! A read-only list has no column that could be changed.
GRID REMOVE 10; GRID 10,@(0,0,70,12),SEP="|",OPT="L"; GRID LOAD 10,0,0,"a|b|c;"
C'Row=1; C'Column=3; PRINT C'Lock ! =>  1
GRID UNLOCK 10,3,0; GRID LOAD 10,0,0,"a|b|c|d;"; PRINT C'Lock,; C'Column=4; PRINT C'Lock ! =>  0 1
