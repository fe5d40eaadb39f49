! terminals: window remote
! Ctrl+C interrupts a program only if the terminal itself has the focus: a list reports the key, a button ignores it.
! user: click 3,2
! user: key Ctrl+c
! user: key Tab
! user: key Ctrl+c
! user: key F4
LIST_BOX 1,@(1,1,20,5); LIST_BOX LOAD 1,"a|b|c|"; BUTTON 2,@(1,8,10,1)="&Go"
OBTAIN @(0,20),K$; LIST_BOX READ 1,A$,E$; PRINT CTL,A$,ASC(E$) ! =>  1b 3
OBTAIN @(0,20),K$; PRINT CTL ! =>  4

! Keys that change items are reported immediately, and those for menus open the program's menu.
! user: key Delete
! user: key Menu
! user: key Shift+F10
LIST_BOX 3,@(30,1,20,5),OPT="r",FORMAT="[A]5 [B]5 [C]5",MENU=30; LIST_BOX LOAD 3,"a|b|c|"; LIST_BOX WRITE 3,2; SET_FOCUS 3
OBTAIN @(0,20),K$; LIST_BOX READ 3,A$,E$; PRINT CTL,A$,ASC(E$) ! =>  3b 46
OBTAIN @(0,20),K$; PRINT CTL ! =>  30
OBTAIN @(0,20),K$; PRINT CTL ! =>  30
C=3; C'Column=3; C'Fmt$="[A]5"; C'ColumnWidth=10; PRINT C'Fmt$ ! => [A]L10

! A full field reports once, however fast the user types.
! user: type ab
! user: + type c
! user: + key F4
MULTI_LINE 4,@(1,10,10,1),>3,OPT="F"; SET_FOCUS 4
OBTAIN @(0,20),K$; V=CTL; WAIT .1; OBTAIN @(0,20),K$; PRINT V,CTL ! =>  4 4

! 'DO' removes the drawings over the text, and keeps the text.
PRINT @(0,0),"text",'DO',; SETERR *PROCEED
MULTI_LINE READ 4,A$; PRINT ERR ! => text 65
