SERIAL "lines"
OPEN (1)"lines"
LOCK (1)
FOR I=1 TO 1000000
WRITE (1)"customer",I
NEXT I
CLOSE (1)
PRINT "ok"
