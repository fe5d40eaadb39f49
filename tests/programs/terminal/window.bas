! terminals: window remote
! Features of a window that a text terminal lacks: a message bar, windows that the mouse moves, pictures.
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

! Information about a window is correct before it is shown. The & of a shortcut has no width.
PRINT 'WINDOW'(5,3,40,10,2,"Title"),; W$=WINDOW_INFO(0); WAIT .1; A$=WINDOW_INFO(0)
PRINT 'POP',DEC(MID(W$,25,2))=40*ASC(P$(10,1)),W$=A$                ! =>  1 1
T=TEXT_WIDTH("Print",FONT="Arial,2"); A$="Arial,2,&"
PRINT T>30,TEXT_WIDTH("&Print",FONT=A$)=T,TEXT_WIDTH("Print",FONT=A$,SIZ=30) ! =>  1 1 30

SAVE CONTROL 0,"A.PNG"
OPEN (1)"A.PNG"; READ RECORD (1,SIZ=4)A$; PRINT HEX(A$); CLOSE (1)  ! => 89504E47
SAVE CONTROL 0,"a.xyz"
OPEN (1)"a.xyz"; READ RECORD (1,SIZ=2)A$; PRINT A$; CLOSE (1)       ! => BM

! Drawings over a filled area stay when something else changes.
PRINT 'CS','CURSOR'("OFF"),'RECTANGLE'(32,32,480,320),'BRUSH'(1,"YELLOW"),'FLOOD'(99,99),'TEXT'(64,64,"Stays"),
DIM P$[1:3]
FOR I=1 TO 3
IF I=2 THEN PRINT 'GROUP'("far"),'LINE'(999,300,1100,300), ELSE IF I=3 THEN PRINT 'GROUP'(DISABLE "far"),
SAVE CONTROL 0,"b.png"
OPEN (1,RECORD_SIZE=1)"b.png"; READ RECORD (1,SIZ=9000)P$[I]; CLOSE (1)
NEXT
PRINT LEN(P$[1])>999,P$[1]=P$[2],P$[1]=P$[3]                        ! =>  1 0 1

! A program can restore the original font.
P$=POINTER_STATUS; F$=FIN(0,"STDFONT")
PRINT 'OPTION'("STDFONT","DejaVu Sans Mono,3"),'OPTION'("STDFONT",F$),
A$=POINTER_STATUS; PRINT A$(10,2)=P$(10,2)                          ! =>  1

SETERR *PROCEED
SAVE CONTROL 77,"b.png"; PRINT ERR                                  ! =>  65
SAVE CONTROL 0,"/dev/full"; PRINT ERR                               ! =>  8
SETERR 0

! A window inside a separate one appears in front of it, not behind it.
PRINT 'PANEL'(1,1,60,15,"Order"),'WINDOW'(3,3,30,8,"Item",OPT="c"),
SAVE CONTROL 0,"item.bmp"
OPEN (1)"item.bmp"; READ RECORD (1,SIZ=26)A$; CLOSE (1)
P$=POINTER_STATUS; PRINT DEC(A$(20,1)+A$(19,1))/ASC(P$(10,1))  ! =>  60
