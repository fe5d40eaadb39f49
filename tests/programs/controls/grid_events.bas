! terminals: window remote
! Events of a grid: column, row, value and key.
DEFCTL $000172$=13  ! Shift-F3
GRID 10,@(0,0,40,10),SEP=","; C=10; C'ColumnsWide=4; C'RowsHigh=3
GRID LOAD 10,1,1,"xyz;"; SET_FOCUS 10

! An entry ends with Enter; Escape reports nothing; a key of the program is reported after the entry.
! user: type A
! user: key Enter
! user: type B
! user: key Escape
! user: type 5
! user: key Shift+F3
GOSUB HEAR                                             ! => 10: 1 1 A 0D
GOSUB HEAR                                             ! => 10: 1 1 5 D3
GOSUB HEAR                                             ! => 13

! A minus sign alone isn't a number.
C'Column=4; C'Row=0; C'CellFormat$="##0.00-"
! user: cell 4,1
! user: type -
! user: key Enter
GOSUB HEAR                                             ! => 10: 4 1  0D

! Check boxes: a click next to the box does nothing, nor does one on a locked box.
C'Column=2; C'Row=0; C'CellType$="CheckBox"; C'Text$="Paid"
! user: part 2,1
! user: cell 2,1
! user: key Space
! user: part 2,2
GOSUB HEAR                                             ! => 10: 2 1 1 01
GOSUB HEAR                                             ! => 10: 2 1 0 20
GOSUB HEAR                                             ! => 10: 2 2 1 01
GRID LOCK 10,2,2
! user: part 2,2
! user: part 2,3
GOSUB HEAR; GRID FIND 10,2,2,A$; PRINT A$              ! => 10: 2 3 1 01
! => 1

! Drop-down lists: a letter opens the list at its item, Escape or a click on the arrow closes it.
C'Column=3; C'CellType$="DropBox"; C'Text$="Red;Green;Blue;"
! user: cell 3,1
! user: type g
! user: key Enter
! user: type b
! user: key Escape
! user: part 3,1
! user: key Down
! user: key Tab
GOSUB HEAR                                             ! => 10: 3 1 Green 0D
GOSUB HEAR                                             ! => 10: 3 1 Blue 09
C'CellType$="Lookup"
! user: part 3,2
GOSUB HEAR                                             ! => 10: 3 2  FF
C'CellType$="Button"
! user: cell 3,3
! user: key Space
GOSUB HEAR                                             ! => 10: 3 3  00
GOSUB HEAR                                             ! => 10: 3 3  20

! Tab moves along the row and on to the next one, Enter moves down; both skip locked cells.
C'Row=0; C'Column=2; C'CellType$="Normal"; C'Column=3; C'CellType$="Normal"; C'Text$=""
C'TabMode=2; C'EnterMode=3; GRID CLEAR 10,0,0; GRID LOCK 10,4,0
! user: cell 3,1
! user: key Tab
! user: type 5
! user: key Enter
! user: key Enter
! user: type 6
! user: key Enter
! user: key Enter
! user: type 7
! user: key Down
! user: type 8
! user: key Tab
GOSUB HEAR                                             ! => 10: 1 2 5 0D
GOSUB HEAR                                             ! => 10: 1 3 6 0D
GOSUB HEAR                                             ! => 10: 1 3 7 00
GOSUB HEAR; PRINT C'CurrentColumn,C'CurrentRow         ! => 10: 1 1 8 09
! =>  2 1
C'EnterMode=0; GRID UNLOCK 10,4,0

! Headings: each click sorts, alternately ascending and descending. Row headings sort nothing.
GRID LOAD 10,1,1,"1,b;2,a;3,c;"; C'Column=0; C'SortOnHdrClick=1
! user: heading 2
! user: heading 2
! user: cell -1,2
GOSUB HEAR; GOSUB FIRST                                ! => 10: 2 -1  01
! => 213
GOSUB HEAR; GOSUB FIRST                                ! => 10: 2 -1  01
! => 312
GOSUB HEAR; GOSUB FIRST                                ! => 10: -1 2  01
! => 312

! Joined headings act as one, which stands for its first column.
C'Column=1; C'Row=-1; C'JoinColumns=3
! user: heading 2
GOSUB HEAR; C'JoinColumns=1                            ! => 10: 1 -1  01

! In a cell with several lines, Ctrl+Enter begins a new line; Enter and the arrow keys leave the cell as usual.
C'Column=4; C'Row=0; C'CellFormat$=""; C'CellType$="Multi_line"
! user: cell 4,1
! user: type a
! user: key Ctrl+Enter
! user: type b
! user: key Enter
! user: type c
! user: key Down
GOSUB HEAR                                             ! => 10: 4 1 a
! => b 0D
GOSUB HEAR; PRINT C'CurrentRow                         ! => 10: 4 1 c 00
! =>  2
! The same holds for cells that end long text with dots.
C'Row=0; C'CellType$="Ellipsis"
! user: cell 4,1
! user: type d
! user: key Ctrl+Enter
! user: type e
! user: key Enter
GOSUB HEAR                                             ! => 10: 4 1 d
! => e 0D

! The program sorts and inserts rows while the user types: the text stays with its record.
! user: cell 1,3
! user: type 7
! user: type 8
! user: type 9
! user: key Enter
ON_TIMER=0
GOSUB HEAR                                             ! => 10: 1 3 789 0D

! Choosing a menu item ends the entry first. A grid that is removed reports nothing more.
MENU_BAR 100,"[&File],F:[&Close=41]"
! user: cell 1,1
! user: type x
! user: menu File/Close
! user: key F3
GOSUB HEAR                                             ! => 10: 1 1 x 00
GOSUB HEAR; GRID REMOVE 10                             ! => 41
GOSUB HEAR                                             ! => 3
END

HEAR: OBTAIN @(0,20),K$; V=CTL; IF V<>10 THEN PRINT STR(V); RETURN
GRID READ 10,X,Y,A$,K$; PRINT STR(V),": ",STR(X)," ",STR(Y)," ",A$," ",HEX(K$); RETURN
FIRST: S$=""
FOR I=1 TO C'RowsHigh; GRID FIND 10,1,I,A$; S$=S$+A$; NEXT
PRINT S$; RETURN
