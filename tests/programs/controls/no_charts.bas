! not elsewhere: that is a window
! Without a window, CHART raises error 99, so that the program can print a table instead.
CHART 50,@(0,0,60,20),FORMAT="2DCOLUMN",ERR=TABLE
PRINT "a chart"; END
TABLE: PRINT ERR,"a table"                                        ! =>  99a table
