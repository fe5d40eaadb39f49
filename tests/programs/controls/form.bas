! terminals: window remote
! A user fills in a form.
! user: type Ada
! user: key Tab
! user: type b
! user: key Tab
! user: type 12.5
! user: key Tab
! user: key Space
! user: key Tab
! user: key Right
! user: key Space
! user: key Tab
! user: key Enter
! user: key Tab
! user: key Tab
MULTI_LINE 10,@(10,1,20,1)
LIST_BOX 20,@(10,3,20,4); LIST_BOX LOAD 20,"apple|banana|berry|"
MULTI_LINE 30,@(10,8,10,1),FORMAT="##0.00"
CHECK_BOX 40,@(10,10,20,1)="&Paid"
RADIO_BUTTON 50:1,@(10,11,10,1)="Cash"
RADIO_BUTTON 50:2,@(20,11,10,1)="Card"
BUTTON 60,@(10,13,10,1.5)="&Save"
SET_FOCUS 10
! A changed field reports when Tab leaves it, a button when it is pressed.
OBTAIN @(0,20),K$; MULTI_LINE READ 10,A$; PRINT CTL,A$     ! =>  10Ada
OBTAIN @(0,20),K$; LIST_BOX READ 20,A$; PRINT CTL,A$       ! =>  20banana
OBTAIN @(0,20),K$; MULTI_LINE READ 30,A$; PRINT CTL,A$     ! =>  3012.50
OBTAIN @(0,20),K$; CHECK_BOX READ 40,A$,B$; PRINT CTL,A$,ASC(B$) ! =>  401 32
OBTAIN @(0,20),K$; RADIO_BUTTON READ 50,N; PRINT CTL,N     ! =>  50 2
OBTAIN @(0,20),K$; BUTTON READ 60,A$; PRINT CTL,ASC(A$)    ! =>  60 13
! A control value that the program has assigned to a key has priority.
SET_FOCUS 10; DEFCTL $09$=9
OBTAIN @(0,20),K$; SET_FOCUS READ N; PRINT CTL,N           ! =>  9 10
PREINPUT 60; OBTAIN @(0,20),K$; PRINT CTL                  ! =>  60
