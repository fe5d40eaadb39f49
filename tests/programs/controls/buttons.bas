! terminals: script window remote
! Buttons, check boxes and radio buttons.
SETERR *PROCEED
BUTTON 10,@(10,1,10,2)="OK"
BUTTON 10,@(10,1,10,2)="OK"; PRINT ERR             ! =>  65
LIST_BOX DISABLE 10; PRINT ERR                     ! =>  13
CHECK_BOX READ 10,A$; PRINT ERR                    ! =>  26
BUTTON READ 99,A$; PRINT ERR                       ! =>  65
BUTTON HIDE 10
BUTTON GOTO 10; PRINT ERR                          ! =>  13
SET_FOCUS 10; PRINT ERR                            ! =>  13
SHOW CONTROL 10; SET_FOCUS 10; SET_FOCUS READ N; PRINT N ! =>  10
! A control that can't have the focus leaves it to the terminal.
DISABLE CONTROL 10; SET_FOCUS READ N; PRINT N      ! =>  0

CHECK_BOX 20,@(0,2,12,1)="Paid",TBL="NY"
CHECK_BOX WRITE 20,"Y"; CHECK_BOX READ 20,A$; PRINT A$ ! => Y
CHECK_BOX OFF 20; CHECK_BOX READ 20,A$; PRINT A$   ! => N
CHECK_BOX 21,@(0,3,12,1)="Sent"
CHECK_BOX WRITE 21,"Y"; CHECK_BOX READ 21,A$; PRINT A$ ! => 1
CHECK_BOX WRITE 21,"2"; PRINT ERR                  ! =>  41
CHECK_BOX WRITE 21,"no"; PRINT ERR                 ! =>  46
TRISTATE_BOX 22,@(0,4,12,1)="Some"
TRISTATE_BOX WRITE 22,"2"; TRISTATE_BOX READ 22,A$; PRINT A$ ! => 2
CHECK_BOX 23,@(0,5,12,1)="Bad",TBL="N"; PRINT ERR  ! =>  46
BUTTON 23,@(0,5,12,1)="Bad",TBL="NY"; PRINT ERR    ! =>  32

RADIO_BUTTON 50:1,@(0,6,12,1)="Cash"
RADIO_BUTTON 50:2,@(0,7,12,1)="Card"
RADIO_BUTTON READ 50:7,N; PRINT N                  ! =>  7
RADIO_BUTTON ON 50:1; RADIO_BUTTON ON 50:2; RADIO_BUTTON READ 50,N; PRINT N ! =>  2
RADIO_BUTTON OFF 50:2; RADIO_BUTTON READ 50,N; PRINT N ! =>  0
RADIO_BUTTON READ 50:7,N; PRINT N                  ! =>  7
! The first visible button has the focus for its group.
RADIO_BUTTON 52:1,@(0,8,12,1)="Later",OPT="h"; RADIO_BUTTON 52:2,@(0,9,12,1)="Now"
SET_FOCUS 52; SET_FOCUS READ N; PRINT N            ! =>  52

! Several controls by their numbers
RENAME CONTROL 10,110; BUTTON READ 110,A$; PRINT LEN(A$) ! =>  1
BUTTON READ 10,A$; PRINT ERR                       ! =>  65
RENAME CONTROL 110,20; PRINT ERR                   ! =>  65
SHOW CONTROL "abcd"; PRINT ERR                     ! =>  46
HIDE CONTROL 110,50:2; BUTTON GOTO 110; PRINT ERR  ! =>  13
BUTTON REMOVE 110; BUTTON READ 110,A$; PRINT ERR   ! =>  65

! A global button is destroyed with the window that contains it.
PRINT 'WINDOW'(10,5,40,10),; BUTTON 60,@(1,1,9,1)="All",OPT="G"
PRINT 'WINDOW'(20,5,40,10),; C=60; PRINT C'Text$   ! => All
PRINT 'POP','POP',; X=1/0; BUTTON READ 60,A$; PRINT ERR ! =>  65
CHECK_BOX *70,@(0,10,9,1)="All",TBL="NY"; CHECK_BOX 70,@(10,10,9,1)="Here",TBL="ny"
CHECK_BOX ON *70; CHECK_BOX READ 70,A$; CHECK_BOX READ *70,B$; PRINT A$,B$ ! => nY
CHECK_BOX *70,@(0,11,9,1)="Twice"; PRINT ERR       ! =>  65
CHECK_BOX REMOVE 70; CHECK_BOX READ 70,A$; PRINT A$ ! => Y
