! not elsewhere: that is a window
! A grid needs a window: elsewhere a program can go on with a list.
GRID 10,@(0,0,20,5),ERR=LIST
PRINT "a grid"
LIST: PRINT ERR                                        ! =>  99
