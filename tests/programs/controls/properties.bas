! terminals: script window remote
! Reading and setting properties of controls by name.
SETERR *PROCEED
C=10; BUTTON 10,@(10,1,10,2)="OK"
C'_PropList$="Col,Line,Text$"; C'_PropSep$="|"; PRINT C'_PropValues$ ! => 10|1|OK|
C'Col=10.5; PRINT C'Col                            ! =>  10.5
C'_PropValues$="3|2|Go"; PRINT C'_PropValues$      ! => 3|2|Go|
A$=C'Tex$; PRINT ERR                               ! =>  88
A$=C'*; N=0; FOR I=1 TO LEN(A$); IF A$(I,1)="," N++
NEXT
PRINT N,A$(1,30)                                   ! =>  28BackColour,BitmapPosition,Col,
C'BackColor$="rgb:30,60,90"; PRINT C'BackColour$   ! => RGB:30,60,90
PRINT C'CtlName$,C'Visible,C'Enabled               ! => BUTTON 1 1
C'MenuCtl=32001; PRINT ERR                         ! =>  41
DROP OBJECT 10; BUTTON READ 10,A$; PRINT ERR       ! =>  65

C=22; TRISTATE_BOX 22,@(0,4,12,1)="Some"
C'Value$="7"; PRINT C'Value$                       ! => 2
C=50; RADIO_BUTTON 50:1,@(0,6,12,1)="Cash"; RADIO_BUTTON 50:2,@(0,7,12,1)="Card"
C'Value=2; PRINT C'Value                           ! =>  2
C'Id=2; PRINT C'Text$                              ! => Card

C=40; MULTI_LINE 40,@(0,0,20,1); MULTI_LINE WRITE 40,"abcdefgh"
C'SelectOffset=2; C'SelectLength=3; PRINT C'SelectText$ ! => cde
C'SelectText$="XYZ"; PRINT C'Value$,C'SelectLength ! => abXYZfgh 3
C'SelectLength=2147483647; PRINT C'SelectText$     ! => XYZfgh
C'Fmt$="00-00"; C'Value$="1234"; PRINT C'Value$    ! => 1234

C=30; LIST_BOX 30,@(0,8,20,5); LIST_BOX LOAD 30,"A|B|C|"
C'Item=2; PRINT C'ItemText$,C'ItemCount            ! => B 3
C'SelectItem=3; PRINT C'Value$,C'Value,C'SelectCount ! => C 3 1
C'SelectItem=-2; PRINT C'SelectCount               ! =>  1
C'SelectItem=-3; PRINT C'SelectCount               ! =>  0
N=C'Value; PRINT ERR                               ! =>  26

! Properties can be copied from one control to another one, except for those that identify the control.
L$="BackColour,CtlName,Cols,Font,hWnd,Line,Parent,Text,Tip"; BUTTON 60,@(40,1,10,2)="&Old",TIP="Tip"
C=60; C'_PropSep$="|"; C'_PropList$=L$; V$=C'_PropValues$
CHECK_BOX 61,@(60,3,12,2)="New"; C=61; C'_PropSep$="|"; C'_PropList$=L$
X=1/0; C'_PropValues$=V$; PRINT ERR,C'Text$,C'Tip$,C'Line,C'CtlName$ ! =>  40&OldTip 1CHECK_BOX

! Positions left of the window are exact to the pixel.
BUTTON 77,@(1,1,5,1)="x"; C=77; C'Left=-7; PRINT C'Left ! => -7

! The list of property names can't contain the property for their values.
C'_PropList$="Col,_PropValues"; A$=C'_PropValues$; PRINT ERR ! =>  88
