! not elsewhere: cells have another shape in a window
! The functions for the screen return the same values with and without a visible screen. Here the
! output is a stream: it contains only the printed text, in plain lines.
PRINT 'CS',@(5),"A"                            ! =>      A
PRINT 'F3',"one",'BR',@(10),"two",'ER'         ! => one       two
PRINT @(0,5),"three",@(0,4),"four"             ! => three
                                               ! => four
PRINT @X(2.5),@Y(2)                            ! =>  40 53

! A line can still change until it ends, however long the program works.
PRINT "half done",
T=TIMER(0)
WHILE TIMER(1)<.15; WEND
PRINT @(0),"full"                              ! => full done

! Windows
PRINT 'WINDOW'(5,2,3,3,"T"),                   ! one place inside the frame
PRINT @(1,0),ERR=*PROCEED; PRINT ERR           ! =>  29
PRINT 'POP',
PRINT 'POP',ERR=*PROCEED; PRINT ERR            ! =>  13
PRINT 'WINDOW'(0,0,9,5,1),ERR=*PROCEED; PRINT ERR          ! =>  57
PRINT 'WINDOW'(5,2,2,2,"T"),ERR=*PROCEED; PRINT ERR        ! =>  29
PRINT 'EG','WINDOW'(5,2,2,2,"T"),'BG',         ! no error, no window
PRINT FREE_WINDOW(0)                           ! =>  250

! The cursor
PRINT 'SD',@(0,24),"X"                         ! => X
PRINT COL(0),ROW(0)                            ! =>  0 0
PRINT 'SE',@(0,24),"Y"                         ! => Y
PRINT COL(0),ROW(0)                            ! =>  0 24
PRINT 'CH','LT',
A=COL(0),B=ROW(0); PRINT 'CH',A,B              ! =>  79 24
PRINT $1B40320A05$,
A=COL(0),B=ROW(0); PRINT 'CH',A,B              ! =>  10 5
PRINT $1B020A05$,
A$='2D'; PRINT A$,                             ! a mnemonic, no move
A=COL(0),B=ROW(0); PRINT 'CH',A,B              ! =>  10 5

! Colours in the description of the window
PRINT 'F:',
W$=WINDOW_INFO(0); PRINT HEX(W$(13,4))         ! => 00000A00
PRINT $1B66C8$,
W$=WINDOW_INFO(0); PRINT HEX(W$(13,4))         ! => 0000C800
PRINT 'COLOUR'($020104$),
W$=WINDOW_INFO(0); PRINT HEX(W$(13,4))         ! => 00040102
PRINT 'FA',ERR=*PROCEED; PRINT ERR             ! =>  29
PALETTE READ P$; PRINT LEN(P$),HEX(P$(4,3))    ! =>  48FF0000

! A mnemonic that the program defines may change the size of the terminal.
MNEMONIC (0)'ZZ'=$1B$+"[?3h":132,43
PRINT 'ZZ',
W$=WINDOW_INFO(0); PRINT HEX(W$(9,4))          ! => 0084002B

! Names of the built-in pictures
P$='PICTURE'(*); PRINT P$(1,12),POS(",Calendar,"=P$)>0 ! => ToStart,Down 1
