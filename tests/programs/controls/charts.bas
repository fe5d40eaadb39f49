! terminals: window remote
! Charts: loading data, reading it back, and events.
! user: click 16,12
! user: click 54,8
! user: click 14,6
! user: double 16,12
SETERR *PROCEED
CHART 50,@(0,0,60,20),OPT="B",FORMAT="2DCOLUMN"; CHART LOAD 50,"North=1,2,3|South=4,5|"; C=50
PRINT C'NumSets,C'NumPoints                                       ! =>  2 3
CHART FIND 50,2,3,X; PRINT X                                      ! =>  0
CHART FIND 50,1,0,L$; PRINT L$                                    ! => North
CHART FIND 50,3,1,X; PRINT ERR                                    ! =>  60
CHART FIND 50,0,1,X; PRINT ERR                                    ! =>  41
CHART FIND 50,1,1,L$; PRINT ERR                                   ! =>  41
CHART 50,@(0,0,60,20); PRINT ERR                                  ! =>  65
CHART CLEAR 99; PRINT ERR                                         ! =>  65
BUTTON 10,@(0,21,9,2)="Save"; CHART 10,@(0,0,9,9); PRINT ERR      ! =>  13
CHART READ 10,S; PRINT ERR                                        ! =>  13

! A click reports the data set at the mouse, or the one whose name is there.
OBTAIN @(0,23),K$; N=CTL; CHART READ 50,S,E$; PRINT N,S,ASC(E$)   ! =>  50 2 1
OBTAIN @(0,23),K$; CHART READ 50,S; PRINT S                       ! =>  1
OBTAIN @(0,23),K$; CHART READ 50,S; PRINT S                       ! =>  0
OBTAIN @(0,23),K$; N=CTL; CHART READ 50,S,E$; PRINT N,ASC(E$)     ! =>  50 1
OBTAIN @(0,23),K$; N=CTL; CHART READ 50,S,E$; PRINT N,ASC(E$)     ! =>  50 2
CHART READ 50,S,E$; PRINT ASC(E$)                                 ! =>  0

! The beginning of a chart type's name is enough.
C'Fmt$="3dpie"; PRINT C'Fmt$                                      ! => 3DPIE
C'Fmt$="2D"; PRINT C'Fmt$                                         ! => 2DPIE
C'Fmt$="2DS"; PRINT C'Fmt$                                        ! => 2DSTACK
C'Fmt$="XX"; PRINT ERR                                            ! =>  60
CHART 51,@(0,0,9,9),FORMAT="LINE"; D=51; PRINT D'Fmt$              ! => 2DLINE
CHART REMOVE 51; CHART 51,@(0,0,9,9),FORMAT="2DBARS"; PRINT D'Fmt$ ! => 2DLINE
C'Fmt$="2DCOLUMN"

PRINT C'RangeMin,C'RangeMax                                       ! =>  0 5
C'RangeMax=100; PRINT C'RangeMax                                  ! =>  100
C'RangeMax=3; PRINT C'RangeMax                                    ! =>  5
C'RangeMin=-3; PRINT C'RangeMin                                   ! => -3
C'RangeMin=0; C'RangeMax=0; PRINT C'RangeMin,C'RangeMax           ! =>  0 5
PRINT C'Margins$,C'MarginTop                                      ! => AUTOMATIC 2
C'MarginTop=4; PRINT C'Margins$                                   ! => 4:2:12:6
C'PointText$="Q1|Q2|Q3|Q4|"; PRINT C'PointText$                   ! => Q1,Q2,Q3,
PRINT C'LegendLocation$                                           ! => Right
C'LegendLocation$="topleft"; PRINT C'LegendLocation$              ! => TopLeft
C'LegendLocation$="Middle"; PRINT ERR                             ! =>  88
C'IndexMode=4; PRINT ERR                                          ! =>  60
C'ProportionHW=-1; PRINT C'ProportionHW,C'ProportionDW            ! =>  100 50
C'CurrentSet=4; C'LegendText$="x"; PRINT ERR                      ! =>  60
C'CurrentSet=3; C'LegendText$="x"; PRINT C'LegendText$            ! => x
C'CurrentSet=-1; C'CurrentPoint=-1; C'Value$="Tons"; PRINT C'Title1$,C'LabelLocation$ ! => TonsAUTOMATIC
C'LabelLocation$="5:3"; PRINT C'LabelLocation$                    ! => 5:3
C'BitmapPosition$="1:2:10:5"; PRINT C'BitmapPosition$             ! => 1:2:10:5
C'BitmapPosition$="bottomright"; PRINT C'BitmapPosition$          ! => BOTTOMRIGHT

! Invalid data changes nothing; the names of data sets stay when new data is loaded.
CHART LOAD 50,"A=7,B=8|"; PRINT ERR                               ! =>  60
CHART LOAD 50,"4,8,16"; PRINT ERR                                 ! =>  60
CHART FIND 50,1,1,X; PRINT X                                      ! =>  1
CHART LOAD 50,"7,8,"; PRINT C'NumSets,C'NumPoints                 ! =>  1 2
PRINT C'LabelLocation$                                            ! => 5:3
CHART LOAD 50,"5|South=6|"; CHART FIND 50,1,0,L$; PRINT L$        ! => North
CHART DELETE 50; CHART LOAD 50,"5|South=6|"
CHART FIND 50,1,0,L$; PRINT "<"+L$+">"; CHART FIND 50,2,0,L$; PRINT L$
! => <>
! => South
C'NumSets=3; PRINT ERR                                            ! =>  60
CHART CLEAR 50; C'NumSets=3; PRINT C'NumSets                      ! =>  3
C'NumSets=1; CHART WRITE 50,1,1,5; PRINT ERR                      ! =>  60
C'NumPoints=1000000000; CHART WRITE 50,1,1,5; CHART FIND 50,1,1,X; PRINT X ! =>  5
CHART WRITE 50,1,1000000000,5; PRINT ERR                          ! =>  31

! The picture has the colour of the data set.
CHART CLEAR 50; C'NumSets=1; C'NumPoints=1; CHART WRITE 50,1,1,5
C'CurrentSet=1; C'TextColour$="RGB:1,2,3"; PRINT C'TextColour$    ! => RGB:1,2,3
CHART HIDE 50; SAVE CONTROL 50,"a.bmp"
OPEN (1,RECORD_SIZE=1)"a.bmp"; READ RECORD (1,SIZ=2000000)A$; PRINT POS($030201030201030201$=A$)>0 ! =>  1
