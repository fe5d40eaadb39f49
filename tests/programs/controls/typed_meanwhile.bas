! terminals: remote
! After each timeout, a form prints, and reads and writes its fields. The program is on another machine, so the user can
! type between READ and WRITE. What was typed stays.
! user: type 1
! user: type 2
! user: type 3
! user: type 4
! user: key Tab
! user: type 5
! user: type 6
! user: key F4
MULTI_LINE 10,@(2,2,12,1),FORMAT="##0.00",OPT="I"; MULTI_LINE 11,@(2,4,12,1); SET_FOCUS 10; F=10
REPEAT; OBTAIN (0,TIM=0,BUSY=RENEW)@(0,20),K$
RENEW: MULTI_LINE READ 11,B$; A$=F'Value$; WAIT .1; PRINT 'SB','SF',; F'Value$=A$; MULTI_LINE WRITE 11,B$
UNTIL CTL=4
MULTI_LINE READ 10,A$; MULTI_LINE READ 11,B$; PRINT A$,"/",B$ ! => 12.34/56
