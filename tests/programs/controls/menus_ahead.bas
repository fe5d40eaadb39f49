! terminals: window remote
! Type-ahead also works for menus: the letters wait for their turn, and those after them go to the right control.
! user: type abc
! user: + key Tab
! user: + type def
! user: + key Alt+f
! user: + key q
! user: + type g
! user: + key F4
MENU_BAR 100,"[&File],F:[&Save=42,&Quit=43]"
MULTI_LINE 1,@(2,2,20,1); MULTI_LINE 2,@(2,4,20,1); SET_FOCUS 1
REPEAT; OBTAIN @(0,20),K$; V=CTL; H$=H$+STR(V)+" "; WAIT .1; UNTIL V=4
MULTI_LINE READ 1,A$; MULTI_LINE READ 2,B$; PRINT A$,"/",B$,"/",H$
! => abc/defg/1 2 43 2 4
