! terminals: window remote
! A chart works in the same way if its program runs on another machine.
! user: click 16,12
SETERR *PROCEED
CHART 50,@(0,0,60,20),OPT="B",FORMAT="2DCOLUMN"; CHART LOAD 50,"North=1,2.5,3|South=4,5|"
CHART FIND 50,1,2,X; PRINT X                                      ! =>  2.5
CHART FIND 50,2,0,L$; PRINT L$                                    ! => South
CHART FIND 50,3,1,X; PRINT ERR                                    ! =>  60
CHART WRITE 50,1,1,1.25; CHART WRITE 50,-1,-1,"Tons"
CHART FIND 50,1,1,X; CHART FIND 50,-1,-1,L$; PRINT X,L$           ! =>  1.25Tons
OBTAIN @(0,23),K$; N=CTL; CHART READ 50,S,E$; PRINT N,S,ASC(E$)   ! =>  50 2 1
C=50; PRINT C'NumPoints                                           ! =>  3
CHART CLEAR 50; CHART FIND 50,1,1,X; PRINT ERR                    ! =>  60
