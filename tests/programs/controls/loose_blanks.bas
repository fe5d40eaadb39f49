! terminals: window
! A blank that can't separate thousands is removed when the user leaves the field. No digit is lost.
! user: type 12 34
! user: key Tab
! user: key F4
SET_PARAM 'DP'=44,'TH'=32
MULTI_LINE 10,@(2,2,12,1),FORMAT="##,##0.00"; MULTI_LINE 11,@(2,4,12,1); SET_FOCUS 10
REPEAT; OBTAIN @(0,20),K$; V=CTL; MULTI_LINE READ 10,A$; PRINT V,": "+A$; UNTIL V=4
! =>  10: 1234,00
! =>  4: 1234,00
