! terminals: window remote
! A button next to a field, or Shift+F2, opens a calendar. Escape keeps the field's value.
! user: click 14,2
! user: key Left
! user: key Enter
! user: key F5
! user: key Shift+F2
! user: key Escape
! user: key F6
! user: click 2,2
! user: key Shift+F2
! user: key PageDown
! user: key Enter
! user: click 2,5
! user: click 2,8
! user: key Shift+F2
! user: key Left
! user: key Enter
! user: key F5
MULTI_LINE 10,@(2,2,12,1),ATTR="[Calendar]CALENDAR=YES;DTE=DD.MM.YYYY"
MULTI_LINE 11,@(2,5,12,1)
MULTI_LINE 12,@(2,8,12,1),FORMAT="00.00.0000",ATTR="[Calendar]CALENDAR=YES;DTE=DD.MM.YYYY"
MULTI_LINE WRITE 10,"01.03.2028"; MULTI_LINE WRITE 12,"01032027"
FOR I=1 TO 5
OBTAIN @(0,20),K$; V=CTL
IF V<>12 THEN MULTI_LINE READ 10,A$
IF V=12 THEN MULTI_LINE READ 12,A$
PRINT V," ",A$
NEXT
! =>  10 29.02.2028
! =>  5 29.02.2028
! =>  6 29.02.2028
! =>  10 29.03.2028
! =>  12 28022027

! Tab closes the calendar and moves to the next field.
! user: click 2,2
! user: key Shift+F2
! user: key Tab
! user: type next
! user: key Enter
REPEAT; OBTAIN @(0,20),K$; UNTIL CTL=11
MULTI_LINE READ 11,A$; PRINT A$                    ! => next
