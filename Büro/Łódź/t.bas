OPEN (1)"t.bas"; PRINT "runs"
