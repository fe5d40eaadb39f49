! terminals: window remote
! A typed digit keeps its place value: after a separator that the mask can't show, further digits are ignored. A field, a
! grid cell and INPUT have the same result.
! user: type 2.5
! user: key Tab
! user: type 2.5
! user: key Enter
! user: type 2.5
! user: key Enter
! user: type -5
! user: key Backspace
! user: type 7
! user: key Tab
! user: type -5
! user: key Backspace
! user: type 7
! user: key Enter
! user: type -5
! user: key Backspace
! user: type 7
! user: key Enter
! user: type 12.567
! user: key Tab
! user: type 12.567
! user: key Enter
! user: type 12.567
! user: key Enter
! user: type 1,50
! user: key Tab
! user: type 1,50
! user: key Enter
! user: type 1,50
! user: key Enter
! user: type 2,5
! user: key Tab
! user: type 2,5
! user: key Enter
! user: type 2,5
! user: key Enter
! user: type 12.5
! user: key Backspace
! user: type 7
! user: key Tab
! user: type 12.5
! user: key Backspace
! user: type 7
! user: key Enter
! user: type 12.5
! user: key Backspace
! user: type 7
! user: key Enter
! user: type 2,5
! user: key Tab
! user: type 2,5
! user: key Enter
! user: type 2,5
! user: key Enter
MULTI_LINE 1,@(1,1,20,1); F=1; MULTI_LINE 2,@(30,1,20,1)
GRID 10,@(0,3,60,8); G=10; G'ColumnsWide=1; G'RowsHigh=1; G'Column=1; G'Row=1
MASK$="##,##0"; GOSUB TRY ! =>  2 2 2
MASK$="##0"; GOSUB TRY ! =>  7 7 7
MASK$="##0.00"; GOSUB TRY ! =>  12.56 12.56 12.56
MASK$="##,##0.00"; GOSUB TRY ! =>  1.5 1.5 1.5
MASK$="##,##0"; GOSUB TRY ! =>  2 2 2
MASK$="##,##0"; GOSUB TRY ! =>  12 12 12
SET_PARAM 'DP'=44,'TH'=46,'!D'
MASK$="##,##0"; GOSUB TRY ! =>  2 2 2
END
TRY:
F'Value$="",F'Fmt$=MASK$; SET_FOCUS 1; OBTAIN @(0,20),K$
GRID WRITE 10,1,1,""; G'CellFormat$=MASK$; SET_FOCUS 10; OBTAIN @(0,20),K$; GRID FIND 10,1,1,A$
SET_FOCUS 0; N=0; OBTAIN @(0,20),N:MASK$
PRINT F'Value,NUM(A$),N; RETURN
