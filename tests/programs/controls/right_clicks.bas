! terminals: window remote
! A right click selects the row under the mouse. The program gets the event for the selection before that of the menu.
LIST_BOX 21,@(0,0,14,6),SEP=",",MENU=121; LIST_BOX LOAD 21,"Adams,Baker,Clarke,Dodd,"
LIST_BOX 22,@(16,0,14,6),SEP=",",OPT="r",FORMAT="[Name]L12",MENU=122; LIST_BOX LOAD 22,"Adams,Baker,Clarke,Dodd,"
LIST_BOX 23,@(32,0,14,6),SEP=",",OPT="#",MENU=123; LIST_BOX LOAD 23,"Adams,Baker,Clarke,Dodd,"
LIST_BOX 24,@(48,0,14,6),OPT="e",SEP="/",MENU=124; LIST_BOX LOAD 24,"Adams,Baker,Clarke,Dodd,"
GRID 25,@(0,8,40,8),SEP=",",OPT="A",FORMAT="[Name]10",MENU=125; GRID LOAD 25,0,0,"Adams;Baker;Clarke;Dodd;"; G=25; G'SignalOnExit=2
VARLIST_BOX 26,@(48,8,14,6),SEP=",",MENU=126; VARLIST_BOX LOAD 26,"Adams,Baker,Clarke,Dodd,"
! user: click 3,0
! user: right 3,2
! user: click 19,1
! user: right 19,3
! user: click 35,0
! user: click Ctrl+35,2
! user: right 35,2
! user: right 35,1
! user: click 51,0
! user: right 51,2
! user: cell 25:1,1
! user: right 6,11
! user: click 51,9
! user: right 51,11
REPEAT; OBTAIN @(0,20),K$; V=CTL; LIST=V-100*(V>100)
IF LIST=25 THEN GRID READ LIST,X,Y,A$ ELSE LIST_BOX READ LIST,A$
PRINT V," ",A$; UNTIL V=126
! =>  21 Clarke
! =>  121 Clarke
! =>  22 Clarke
! =>  122 Clarke
! =>  23 Adams,Clarke,
! =>  123 Adams,Clarke,
! =>  23 Baker,
! =>  123 Baker,
! =>  24 Clarke
! =>  124 Clarke
! =>  25 Adams
! =>  125 Baker
! =>  25 Baker
! =>  26 Clarke
! =>  126 Clarke
