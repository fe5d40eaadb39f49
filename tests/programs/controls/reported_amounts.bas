! terminals: window remote
! A field that reports each key completes the amount when the user leaves it, as all others do. That also holds if the
! program reads and writes the field meanwhile. The program gets an amount with implied decimals once more.
! user: type 1
! user: type 234
! user: key Tab
! user: type 5.
! user: menu Order/Save
! user: key F4
MENU_BAR 100,"[&Order],O:[&Save=32]"
MULTI_LINE 10,@(2,2,12,1),FORMAT="##0.00",OPT="AI"; MULTI_LINE 11,@(2,4,12,1),FORMAT="##0.00",OPT="A"; SET_FOCUS 10
REPEAT; OBTAIN @(0,20),K$; V=CTL; PRINT V,": ",
FOR I=10 TO 11; MULTI_LINE READ I,A$; MULTI_LINE WRITE I,A$; PRINT A$+"/",; NEXT; PRINT ""
UNTIL V=4
! =>  10: 1//
! =>  10: 12//
! =>  10: 123//
! =>  10: 1234//
! =>  10: 12.34//
! =>  11: 12.34/5/
! =>  11: 12.34/5./
! =>  32: 12.34/5.00/
! =>  4: 12.34/5.00/
