! terminals: window remote
! A program reads and writes fields after each key, and the user can type on. When the user leaves them, the amounts are
! completed as in all other fields. If implied decimals change an amount, the program gets it once more.
! user: type 1
! user: type 234
! user: key Tab
! user: type -0.5
! user: menu Order/Save
! user: key F4
MENU_BAR 100,"[&Order],O:[&Save=32]"
MULTI_LINE 10,@(2,2,12,1),FORMAT="##0.00",OPT="AI"; MULTI_LINE 11,@(2,4,12,1),FORMAT="-##0.00",OPT="A"; SET_FOCUS 10
REPEAT; OBTAIN @(0,20),K$; V=CTL; PRINT V,": ",
FOR I=10 TO 11; MULTI_LINE READ I,A$; MULTI_LINE WRITE I,A$; PRINT A$+"/",; NEXT; PRINT ""
UNTIL V=4
! =>  10: 1//
! =>  10: 12//
! =>  10: 123//
! =>  10: 1234//
! =>  10: 12.34//
! =>  11: 12.34/-/
! =>  11: 12.34/-0/
! =>  11: 12.34/-0./
! =>  11: 12.34/-0.5/
! =>  32: 12.34/-0.50/
! =>  4: 12.34/-0.50/
