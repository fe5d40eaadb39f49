! terminals: window remote
! READ of controls whose values the client has sent in advance, also after the program has changed them.
! user: type Miller
! user: key Tab
! user: type 12.5
! user: key F4
! user: click 5,3
! user: click 5,5
! user: click 5,8
! user: key F4
! user: type x
! user: key F4
! user: type 7
! user: key F4
MULTI_LINE 1,@(2,0,20,1); MULTI_LINE 2,@(2,1,20,1),FORMAT="##0.00"; CHECK_BOX 3,@(2,3,10,1)="Paid"
RADIO_BUTTON 14:1,@(2,4,10,1)="a"; RADIO_BUTTON 14:2,@(2,5,10,1)="b"; LIST_BOX 5,@(2,7,20,4); LIST_BOX LOAD 5,"one|two|"
SET_FOCUS 1; OBTAIN @(0,15),K$; V=CTL
MULTI_LINE READ 1,A$,C$; MULTI_LINE READ 1,B$,D$; PRINT V,A$,ASC(C$),"/",B$,ASC(D$) ! =>  1Miller 9/Miller 0
LIST_BOX READ 5,A$,ERR=*NEXT
PRINT ERR                                                   ! =>  11
SET_FOCUS 2; OBTAIN @(0,15),K$; V=CTL; OBTAIN @(0,15),K$; PRINT V,CTL ! =>  2 4
MULTI_LINE READ 1,A$; MULTI_LINE READ 2,B$; CHECK_BOX READ 3,C$; RADIO_BUTTON READ 14,R; PRINT A$,"/",B$,"/",C$,R
! => Miller/12.50/0 0

HEARD$=""; REPEAT; OBTAIN @(0,15),K$; V=CTL; HEARD$+=STR(V)+" "; UNTIL V=4; PRINT HEARD$ ! => 3 14 5 4
CHECK_BOX READ 3,C$,P$; RADIO_BUTTON READ 14,R; LIST_BOX READ 5,A$; LIST_BOX READ 5,I; PRINT C$,ASC(P$),R,A$,I
! => 1 1 2two 2
MULTI_LINE WRITE 1,"Evans"; CHECK_BOX OFF 3; RADIO_BUTTON ON 14:1; LIST_BOX WRITE 5,1; F=2; F'Value$="3"
MULTI_LINE READ 1,A$; MULTI_LINE READ 2,B$; CHECK_BOX READ 3,C$; RADIO_BUTTON READ 14,R; LIST_BOX READ 5,D$; PRINT A$,"/",B$,"/",C$,R,D$
! => Evans/3.00/0 1one

! Another window has its own controls.
PRINT 'WINDOW'(30,2,30,8,"Sub"),; MULTI_LINE 1,@(1,1,10,1); SET_FOCUS 1; OBTAIN @(0,5),K$; V=CTL; IF V=1 THEN OBTAIN @(0,5),K$
MULTI_LINE READ 1,A$; PRINT 'POP',; MULTI_LINE READ 1,B$; PRINT A$,"/",B$ ! => x/Evans

! The program itself ends the entry in a field.
SET_FOCUS 2; OBTAIN @(0,15),K$; V=CTL; IF V=2 THEN OBTAIN @(0,15),K$
SET_FOCUS 1; MULTI_LINE READ 2,B$; PRINT B$                    ! => 7.00
