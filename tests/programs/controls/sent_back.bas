! terminals: window remote
! A program returns the focus to a wrong entry: the earlier Tab has no further effect, and typing replaces the entry.
! With SET_FOCUS RETRY, the field reports each attempt to leave it, without RETRY only after a change.
! user: type bad
! user: key Tab
! user: key Tab
! user: type x
! user: key Tab
! user: type two
! user: key F4
! user: type bad
! user: key Shift+Tab
! user: type x
! user: key F4
FOR TRY=1 TO 2
MULTI_LINE 1,@(2,1,20,1); MULTI_LINE 2,@(2,2,20,1); SET_FOCUS 1; HEARD$=""
REPEAT; OBTAIN @(0,10),K$; V=CTL; HEARD$=HEARD$+STR(V)+" "
IF V=1 THEN MULTI_LINE READ 1,A$; IF A$="bad" THEN IF TRY=1 THEN SET_FOCUS RETRY 1 ELSE SET_FOCUS 1
UNTIL V=4
MULTI_LINE READ 1,A$; MULTI_LINE READ 2,B$; PRINT HEARD$,A$,"/",B$; MULTI_LINE REMOVE 1; MULTI_LINE REMOVE 2
NEXT
! => 1 1 1 2 4 x/two
! => 1 1 4 x/

! After a dialog, the field under it has the focus again.
MULTI_LINE 10,@(0,0,10,1); SET_FOCUS 10; PREINPUT 10; OBTAIN K$
PRINT 'DIALOGUE'(20,5,30,8,"Sub"),; MULTI_LINE 20,@(1,1,10,1); SET_FOCUS 20; PREINPUT 20; OBTAIN K$
PRINT 'POP',; PREINPUT 10; OBTAIN K$; SET_FOCUS READ F; PRINT F ! =>  10

! A button with SignalOnly doesn't end the entry in the field, which continues.
! user: type x
! user: click 31,1
! user: click 51,1
MULTI_LINE 1,@(2,1,20,1); BUTTON 40,@(30,1,10,1)="Look"; BUTTON 41,@(50,1,10,1)="Go"; B=40; B'SignalOnly=1; SET_FOCUS 1
OBTAIN @(0,10),K$; PRINT CTL ! =>  40
OBTAIN @(0,10),K$; PRINT CTL ! =>  41

! A window opens and closes while the user types. Typing continues at the same position.
! user: type abc
! user: key F4
MULTI_LINE 30,@(2,5,20,1),OPT="A"; SET_FOCUS 30
REPEAT; OBTAIN @(0,10),K$; V=CTL; IF V=30 THEN PRINT 'WINDOW'(20,5,30,8,"Note"),; SET_FOCUS READ F; PRINT 'POP',
UNTIL V=4; MULTI_LINE READ 30,A$; PRINT A$ ! => abc
