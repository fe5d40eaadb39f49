! terminals: window remote
! The event of a field opens a window with a question. After it, the Tab that left the field moves the focus.
! user: type abc
! user: + key Tab
! user: + type y
! user: + key Enter
! user: + type def
! user: + key Tab
! user: + type xyz
! user: + key Enter
! user: + type ghi
! user: + key F4
FOR I=1 TO 3; MULTI_LINE I,@(2,I*2,20,1); NEXT
SET_FOCUS 1
REPEAT; OBTAIN @(0,20),K$; V=CTL
IF V=1 THEN PRINT 'WINDOW'(20,5,30,8,"Sure"),; OBTAIN Q$; PRINT 'POP',
IF V=2 THEN PRINT 'DIALOGUE'(20,5,30,8,"Sub"),; MULTI_LINE 20,@(1,1,10,1); SET_FOCUS 20; OBTAIN K$; MULTI_LINE READ 20,S$; PRINT 'POP',
UNTIL V=4
FOR I=1 TO 3; MULTI_LINE READ I,A$; PRINT "<"+A$+">",; NEXT; PRINT Q$,S$
! => <abc><def><ghi>yxyz
