! not elsewhere: that is a window
! Where no window shows it, a program hears of that and prints its figures.
CHART 50,@(0,0,60,20),FORMAT="2DCOLUMN",ERR=TABLE
PRINT "a chart"; END
TABLE: PRINT ERR,"a table"                                        ! =>  99a table
