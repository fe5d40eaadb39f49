! terminals: window remote
! Mouse clicks and the wheel in controls.
! user: click 71,11
! user: click 71,9
! user: click 25,1
! user: click 34,1
! user: click 3,1
! user: click 3,3
! user: double 3,8
! user: click 3,13
! user: type 1234
! user: key Enter
SETERR *PROCEED
V_SCROLLBAR 10,@(70,0,2,12); V_SCROLLBAR WRITE 10,50,100
BUTTON 20,@(20,0.5,16,1.5)="&Open",OPT="^",MENU=21
DROP_BOX 30,@(0,1,12,5); DROP_BOX LOAD 30,"one|two|three|"
LIST_BOX 40,@(0,6,20,4); LIST_BOX LOAD 40,"a|b|c|"
MULTI_LINE 50,@(0,13,10,1),FORMAT="##0.00",OPT="I"
OBTAIN @(0,20),K$; V_SCROLLBAR READ 10,P,100,10,3; PRINT CTL,P; V_SCROLLBAR WRITE 10,P,100 ! =>  10 53
OBTAIN @(0,20),K$; V_SCROLLBAR READ 10,P,100,10,3; PRINT CTL,P ! =>  10 63
OBTAIN @(0,20),K$; PRINT CTL                       ! =>  20
OBTAIN @(0,20),K$; PRINT CTL                       ! =>  21
OBTAIN @(0,20),K$; DROP_BOX READ 30,A$,E$; PRINT CTL,A$,ASC(E$) ! =>  30two 1
OBTAIN @(0,20),K$; LIST_BOX READ 40,A$,E$; PRINT CTL,A$,ASC(E$) ! =>  40c 2
OBTAIN @(0,20),K$; MULTI_LINE READ 50,A$,E$; PRINT CTL,A$,ASC(E$) ! =>  5012.34 13
