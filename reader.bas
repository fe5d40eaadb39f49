OPEN (1)"pipe"
L: READ (1,END=E)A$; PRINT A$; GOTO L
E: PRINT "end"
