! terminals: window remote
! Mouse actions on windows inside the main window, and help for the control that the user points at.
! user: drag 39,9 29,7
! user: drag 29,7 24,7
! user: click 19,0
! user: click 19,0
! user: click 22,0
! user: click 39,0
! user: click 5,10
! user: right 5,10
! user: key Menu
! user: menu What's this?
! user: click 4,4
! user: size 60,20
! user: click 50,16
PRINT 'WINDOW'(10,2,40,10,"Stock",OPT="Z-ms"),
INPUT *; PRINT CTL                            ! => -1105
INPUT *; PRINT CTL                            ! => -1107
! The program gets further events for new sizes before it reads the size only because it has requested them.
INPUT *; PRINT CTL                            ! => -1107
INPUT *; PRINT CTL                            ! => -1106
INPUT *; PRINT CTL                            ! => -1107
INPUT *; PRINT CTL                            ! => -1108
INPUT *; PRINT CTL                            ! => -1999
! A window's own message bar is below its cells.
PRINT 'WINDOW'(10,2,40,10,"Stock",OPT="S"),'MN24'(DEF 2,0),'MN24'(1,"Ready"),
INPUT *; PRINT CTL                            ! => -1401
INPUT *; PRINT CTL,SYSTEM_INFO(81)            ! => -1411 3
PRINT 'POP',
PRINT 'POP','PANEL'(1,1,30,8,"Order",OPT="?"),
BUTTON 10,@(2,2,10,2)="&Go"
INPUT *; PRINT CTL                            ! => -1200
P$=POINTER_STATUS; PRINT DEC(P$(23,2))        ! =>  10
! The user has made a window larger than its text, and the program moves a button there.
PRINT 'POP','PANEL'(1,1,30,8,"Order",OPT="Z"),
BUTTON 10,@(2,2,10,2)="&Go"; B=10
INPUT *; PRINT CTL                            ! => -1105
W$=WINDOW_INFO(0); B'Left=DEC(W$(25,2))*3/4; B'Top=DEC(W$(27,2))*3/4
INPUT *; PRINT CTL                            ! =>  10
