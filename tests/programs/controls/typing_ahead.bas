! terminals: window remote
! Type-ahead: while the program is busy, each word arrives in the field for which it was typed.
! user: type abc
! user: + key Tab
! user: + type def
! user: + key Tab
! user: + type ghi
! user: + key Tab
! user: + type jkl
! user: + key F4
FOR I=1 TO 5; MULTI_LINE I,@(2,I*2,20,1); NEXT
SET_FOCUS 1
REPEAT; OBTAIN @(0,20),K$; V=CTL; WAIT .1; UNTIL V=4
FOR I=1 TO 5; MULTI_LINE READ I,A$; PRINT "<"+A$+">",; NEXT; PRINT ""
! => <abc><def><ghi><jkl><>
