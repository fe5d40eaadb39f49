! terminals: window remote
! Grids: cell values, and what happens to them when columns, rows or the sort order change.
SETERR *PROCEED
GRID 10,@(0,0,60,12),SEP=","; C=10
PRINT C'ColumnsWide,C'RowsHigh                         ! =>  1 1

! Rows as a string, for the whole grid or beginning at a cell
GRID LOAD 10,0,0,"a,b;c,d;"; PRINT C'ColumnsWide,C'RowsHigh ! =>  2 2
GRID FIND 10,2,2,A$; PRINT A$                          ! => d
GRID READ 10,X,Y,A$,K$; PRINT X,Y,A$,ASC(K$)           ! =>  1 1a 0
GRID LOAD 10,0,0,"e;"; GRID FIND 10,2,1,A$; PRINT C'ColumnsWide,C'RowsHigh,"<",A$,">" ! =>  2 1<>
GRID LOAD 10,2,0,"f;"; GRID FIND 10,2,2,A$; PRINT C'RowsHigh,A$ ! =>  2f
GRID LOAD 10,1,4,"g;"; PRINT C'RowsHigh                ! =>  4

! Invalid positions and values
GRID FIND 10,9,1,A$; PRINT ERR                         ! =>  60
GRID GOTO 10,2,0; PRINT ERR                            ! =>  60
GRID GOTO 10,9,1; PRINT ERR                            ! =>  42
GRID 10,@(0,0,60,12); PRINT ERR                        ! =>  65
GRID READ 11,X,Y,A$; PRINT ERR                         ! =>  65
LIST_BOX READ 10,A$; PRINT ERR                         ! =>  13
GRID HIDE 10; GRID GOTO 10; PRINT ERR                  ! =>  13
GRID SHOW 10
C'ColumnsWide=4; C'RowsHigh=3
GRID LOAD 10,1,1,"1,2,3,4;"; GRID CLEAR 10,3,1,3,1; PRINT ERR ! =>  60
C'Row=1; PRINT C'RowData$                              ! => 1,2,3,4,
GRID CLEAR 10,2,1,3,1; PRINT C'RowData$                ! => 1,,,,

! Selected cells
GRID SELECT RESET 10; PRINT C'SelectCount              ! =>  1
GRID SELECT 10,2,1,1,2; GRID SELECT READ 10,X,Y; PRINT X,Y ! =>  2 1
GRID SELECT NEXT 10,X,Y; PRINT X,Y                     ! =>  2 2
GRID SELECT NEXT 10,X,Y; PRINT ERR                     ! =>  11
C'SelectIndex=2; PRINT C'SelectRow                     ! =>  2
GRID SELECT RESET 10
C'RowHiLight=1; C'MultiSelect=0; GRID SELECT 10,1,2; PRINT C'RowHiLight,C'MultiSelect,C'SelectCount ! =>  1 0 1
C'MultiSelect=1; GRID SELECT 10,2,2; GRID SELECT READ 10,X,Y; PRINT X,Y ! =>  1 2
C'RowHiLight=0

! Types, alignment and colours; the column's settings hold for cells without their own
C'Column=1; C'Row=1; C'CellType$="checkbox"; PRINT C'CellType$ ! => CheckBox
C'CellType$="Nope"; PRINT ERR                          ! =>  60
A$=C'CellTypeList$; N=0; FOR I=1 TO LEN(A$); IF A$(I,1)="," N++
NEXT
PRINT N                                                ! =>  23
C'Align$="rb"; PRINT C'Align$,C'Align                  ! => BR 7
C'Align$="c"; PRINT C'Align$                           ! => C
C'Align$="B"; PRINT C'Align$                           ! => BL
C'Align$=""; PRINT C'Align$                            ! => TL
C'Align=2; PRINT C'Align$                              ! => TC
C'Align=10; PRINT ERR                                  ! =>  41
C'Column=2; C'Row=0; C'BackColour$="RGB:1,2,3"
C'Row=3; PRINT C'BackColor$                            ! => RGB:1,2,3
C'BackColour$="RGB:4,5,6"; C'Row=0; C'BackColour$="RGB:7,8,9"
C'Row=3; PRINT C'BackColour$                           ! => RGB:4,5,6
C'BackColour$="DEFAULT"; PRINT C'BackColour$           ! => RGB:7,8,9
C'Len=10; C'CellFormat$="###"; PRINT C'Len             ! =>  0
C'CellFormat$=""; PRINT C'Len                          ! =>  10

! Joined cells
C'Column=2; C'Row=2; C'JoinColumns=3; C'JoinRows=2; PRINT C'JoinColumns,C'JoinRows ! =>  3 2
C'Column=3; C'Row=3; PRINT C'JoinColumns,C'JoinRows    ! => -1-1
GRID ADD 10,3,0; C'Column=2; C'Row=2; PRINT C'JoinColumns ! =>  4
GRID DELETE 10,2,0; PRINT C'JoinColumns,C'JoinRows     ! =>  3 2
C'JoinRows=1; PRINT C'JoinColumns,C'JoinRows           ! =>  0 0

! Sorting: as strings, as numbers if there is a mask for them, as dates
GRID LOAD 10,0,0,"10;9;2;"; C'Sort=1; GOSUB SHOW; PRINT C'Sort ! => 10 2 9  1
C'Sort=-1; GOSUB SHOW; PRINT C'Sort                    ! => 9 2 10 -1
C'Column=1; C'Row=0; C'CellFormat$="##0"; C'Sort=1; GOSUB SHOW; PRINT "" ! => 2 9 10
C'CellFormat$=""
GRID LOAD 10,0,0,"b;;a;"; C'Sort=1; GOSUB SHOW; PRINT "" ! => - a b
C'SortStyle=1; C'Sort=1; GOSUB SHOW; PRINT ""          ! => a b -
C'Sort=-1; GOSUB SHOW; PRINT ""                        ! => b a -
C'SortColFmt$="DMY"; GRID LOAD 10,0,0,"3 Feb 07;31/12/99;1 Jan 2000;"
C'Sort=1; GOSUB SHOW; PRINT ""                         ! => 31/12/99 1 Jan 2000 3 Feb 07
C'SortColFmt$="dmy"; C'Nul$="none"; GRID LOAD 10,0,0,"3 Feb 07;;1 Jan 2000;"
C'Sort=1; GOSUB SHOW; PRINT ""                         ! => 1 Jan 2000 3 Feb 07 -
C'SortColFmt$=""; C'Nul$=""

! The sorted column keeps this state if columns are added or deleted.
C'Sort=-2; GRID ADD 10,1,0; PRINT C'Sort               ! => -3
GRID DELETE 10,1,0; PRINT C'Sort                       ! => -2
GRID DELETE 10,2,0; PRINT C'Sort; GRID ADD 10,2,0      ! =>  0

! The same positions stay selected.
GRID SELECT RESET 10; GRID SELECT 10,1,2,1,2; C'Sort=1; GRID SELECT READ 10,X,Y; PRINT X,Y ! =>  1 2
GRID SELECT NEXT 10,X,Y; PRINT X,Y                     ! =>  1 3
GRID SELECT RESET 10; C'Sort=0

! Codes for the items of a list, and for a check box
C'ColumnsWide=4; C'RowsHigh=3; C'Column=2; C'Row=0; C'CellType$="DropBox"; C'Text$="Red;Green;Blue;"
C'CellTblWidth=1; C'CellTbl$="RGB"
GRID WRITE 10,2,1,"G"; GRID FIND 10,2,1,A$; PRINT A$   ! => G
GRID WRITE 10,2,1,"X"; PRINT ERR                       ! =>  11
C'CellTbl$=""; GRID FIND 10,2,1,A$; PRINT A$           ! => Green
C'Column=3; C'CellType$="CheckMark"; C'CellTbl$="no/yes/"
GRID WRITE 10,3,1,"yes"; GRID FIND 10,3,1,A$; PRINT A$ ! => yes
C'CellTbl$=""; GRID FIND 10,3,1,A$; PRINT A$           ! => 1

! Numbers and strings with masks, and empty values
C'Column=4; C'CellFormat$="#,##0.00"; GRID WRITE 10,4,1,1234.5; GRID FIND 10,4,1,A$; PRINT A$ ! => 1234.50
C'CellFormat$="00-00"; GRID WRITE 10,4,2,"12-34"; GRID FIND 10,4,2,A$; PRINT A$,C'CellFormat$ ! => 123400-00
C'CellFormat$=""

! Columns by name
GRID REMOVE 10; GRID 10,@(0,0,60,12),SEP=","
C'Fmt$="[Article](DropBox:ART)20L [Qty]8R"; PRINT C'ColumnNames$ ! => ART,Qty,
PRINT C'Fmt$                                           ! => [Article](DropBox:ART)L20 [Qty](Normal)R8
A$=C'Fmt$; C'Fmt$=A$; PRINT C'Fmt$=A$                  ! =>  1
C'Column$="qty"; PRINT C'Column,C'Column$              ! =>  2Qty
C'Column$="none"; PRINT ERR                            ! =>  60
C'Column$=""; PRINT ERR                                ! =>  88
C'LoadList$="QTY,ART"; GRID LOAD 10,0,0,"5,Bolt;"
GRID FIND 10,1,1,A$; C'Row=1; PRINT A$,C'RowData$      ! => Bolt5,Bolt,
C'RowData$="7,Nut,"; GRID FIND 10,2,1,A$; PRINT A$     ! => 7
L$=C'LoadIOLIST$; C'LoadList$=""; C'LoadIOLIST$=L$; PRINT C'LoadList$ ! => QTY,ART,

! Adding and deleting rows
C'LoadList$=""; GRID LOAD 10,0,0,"a;b;c;"
GRID ADD 10,0,2; GOSUB SHOW; PRINT ""                  ! => a - b c
GRID DELETE 10,0,2; GOSUB SHOW; PRINT ""               ! => a b c
GRID DELETE 10,0,0; PRINT C'ColumnsWide,C'RowsHigh     ! =>  0 0
GRID ADD 10,1,1; PRINT C'ColumnsWide,C'RowsHigh        ! =>  1 1
C'ColumnsWide=4; GRID LOAD 10,0,0,"1,2,3,4;5,6,7,8;"; C'ColumnsWide=2; C'ColumnsWide=4
GRID FIND 10,4,1,A$; PRINT "<",A$,">",C'RowsHigh       ! => <> 2
! Row numbers above 32,767
C'RowsHigh=40000; GRID LOAD 10,3,39000,"far;"; GRID GOTO 10,3,39000; GRID READ 10,X,Y,A$; PRINT X,Y,A$ ! =>  3 39000far
C'MultiSelect=1; GRID SELECT 10,1,39000,1,2; GRID SELECT READ 10,X,Y; GRID SELECT NEXT 10,X,N; PRINT X,Y,N ! =>  1 39000 39001
END
SHOW: S$=""
FOR I=1 TO C'RowsHigh; GRID FIND 10,1,I,A$; IF A$="" THEN A$="-"
S$=S$+A$+" "; NEXT
PRINT S$,; RETURN
