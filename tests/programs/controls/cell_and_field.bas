! terminals: window remote
! The same keys have the same result in a grid cell and in a field with the same mask.
! user: type 123456
! user: key Enter
! user: type 123456
! user: key Enter
! user: type 10
! user: key Enter
! user: type 10
! user: key Enter
! user: type 5
! user: key Enter
! user: type 5
! user: key Enter
! user: type 0
! user: key Enter
! user: type 0
! user: key Enter
! user: type 0
! user: key Enter
! user: type 0
! user: key Enter
! user: type 000
! user: key Enter
! user: type 000
! user: key Enter
! user: type 00000000
! user: key Enter
! user: type 00000000
! user: key Enter
! user: key Enter
! user: key Enter
! user: key Enter
! user: type ašb
! user: key Enter
! user: type ašb
! user: key Enter
MULTI_LINE 1,@(1,1,20,1); F=1; GRID 10,@(0,3,60,8); G=10; G'ColumnsWide=1; G'RowsHigh=1; G'Column=1; G'Row=1
MASK$="###0.00",IMPLIED=1; GOSUB TRY ! => 1234.56 1234.56
MASK$="##0.00"; GOSUB TRY            ! => 0.10 0.10
MASK$="##0.00"; GOSUB TRY            ! => 0.05 0.05
MASK$="##0.00",IMPLIED=0; GOSUB TRY  ! => 0.00 0.00
MASK$="0"; GOSUB TRY                 ! => 0 0
MASK$="ZZZ"; GOSUB TRY               ! => 000 000
MASK$="00/00/0000"; GOSUB TRY        ! => 00000000 00000000
MASK$="000"; GOSUB TRY               ! =>
! A typed š would become Š, the field separator.
MASK$="AAA"; GOSUB TRY               ! => ASB ASB
END
TRY:
F'Value$="",F'Fmt$=MASK$,F'ImpliedDecimal=IMPLIED; SET_FOCUS 1; OBTAIN @(0,20),K$
GRID WRITE 10,1,1,""; G'CellFormat$=MASK$,G'CellImpliedDecimal=IMPLIED; SET_FOCUS 10; OBTAIN @(0,20),K$
GRID FIND 10,1,1,A$; PRINT F'Value$," ",A$; RETURN
