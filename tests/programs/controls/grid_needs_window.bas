! not elsewhere: that is a window
! Without a window, GRID raises error 99, so that the program can use a list instead.
GRID 10,@(0,0,20,5),ERR=LIST
PRINT "a grid"
LIST: PRINT ERR                                        ! =>  99
