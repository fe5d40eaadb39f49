! terminals: window remote
! SignalOnExit: 1 reports leaving a cell, 2 a row, 3 the grid, also if the program moves the focus.
MULTI_LINE 20,@(50,0,10,1)
FOR MODE=1 TO 3
GRID 11,@(0,12,40,6),OPT="A"; D=11; D'ColumnsWide=2; D'RowsHigh=2; D'SignalOnExit=MODE; SET_FOCUS 11
! user: key Right
! user: key Down
! user: key Tab
! user: key F4
! user: key Right
! user: key Down
! user: key Tab
! user: key F4
! user: key Right
! user: key Down
! user: key Tab
! user: key F4
LEFT$=""
REPEAT; OBTAIN @(0,20),K$; V=CTL
IF V=11 THEN GRID READ 11,X,Y,A$; LEFT$=LEFT$+STR(X)+","+STR(Y)+" "
UNTIL V=4
PRINT LEFT$; IF MODE<3 THEN GRID REMOVE 11
NEXT
! => 1,1 2,1 2,2
! => 0,1 0,2
! => 0,0

! The same while the user types a value: the program gets the value first, and each exit once.
GRID REMOVE 11
FOR MODE=2 TO 3
GRID 11,@(0,8,40,10),OPT="A"; D=11; D'ColumnsWide=2; D'RowsHigh=3; D'SignalOnExit=MODE; SET_FOCUS 11
! user: type 1
! user: key Down
! user: type 2
! user: cell 2,3
! user: type 3
! user: key Tab
! user: key Tab
! user: cell 1,3
! user: type 4
! user: click 52,0
! user: cell 1,3
! user: type 5
! user: key F4
! user: type 1
! user: key Down
! user: type 2
! user: cell 2,3
! user: type 3
! user: key Tab
! user: key Tab
! user: cell 1,3
! user: type 4
! user: click 52,0
! user: cell 1,3
! user: type 5
! user: key F4
LEFT$=""
REPEAT; OBTAIN @(0,20),K$; V=CTL
IF V=11 THEN GRID READ 11,X,Y,A$; LEFT$=LEFT$+STR(X)+","+STR(Y)+"="+A$+" "
UNTIL V=4
PRINT LEFT$; GRID REMOVE 11
NEXT
! => 1,1=1 0,1=1 1,2=2 0,2=2 2,3=3 0,3=3 1,3=4 0,3=4 1,3=5 0,3=5
! => 1,1=1 1,2=2 2,3=3 0,0=3 1,3=4 0,0=4 1,3=5 0,0=5
