! terminals: window remote
! What a window has beyond a text terminal: a message bar, windows that the mouse moves, pictures.
! user: right 12,25
! user: drag 5,0 9,3
! user: click 4,2
PRINT 'MN24'(DEF 10,-20,0),'MN24'(0,"Ready"),'MN24'(1,$09$+"middle"),
P$=POINTER_STATUS
PRINT @X(2.5)                                                       ! =>  40
PRINT @Y(2)=INT(32*ASC(P$(11,1))/ASC(P$(10,1)))                     ! =>  1
INPUT A$; PRINT CTL                                                 ! => -1411

PRINT 'WINDOW'(10,5,20,6,"Stock"),
DEFCTL $00FF01$=7
INPUT A$; P$=POINTER_STATUS; PRINT 'POP',ASC(P$(8,1)),ASC(P$(9,1))  ! =>  18 10

SAVE CONTROL 0,"A.PNG"
OPEN (1)"A.PNG"; READ RECORD (1,SIZ=4)A$; PRINT HEX(A$); CLOSE (1)  ! => 89504E47
SAVE CONTROL 0,"a.xyz"
OPEN (1)"a.xyz"; READ RECORD (1,SIZ=2)A$; PRINT A$; CLOSE (1)       ! => BM
SETERR *PROCEED
SAVE CONTROL 77,"b.png"; PRINT ERR                                  ! =>  65
SETERR 0

! What opens inside a window that stands alone is seen there, not below it.
PRINT 'PANEL'(1,1,60,15,"Order"),'WINDOW'(3,3,30,8,"Item",OPT="c"),
SAVE CONTROL 0,"item.bmp"
OPEN (1)"item.bmp"; READ RECORD (1,SIZ=26)A$; CLOSE (1)
P$=POINTER_STATUS; PRINT DEC(A$(20,1)+A$(19,1))/ASC(P$(10,1))  ! =>  60
