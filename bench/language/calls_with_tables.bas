! Calls a program that has two arrays of its own.
F$="tables.bas"
SERIAL F$; OPEN LOCK (1)F$; PRINT (1)"DIM A[20000],B[20000]"; PRINT (1)"A[20000]=1"; PRINT (1)"EXIT"; CLOSE (1)
FOR I=1 TO 2000
CALL F$
NEXT I
PRINT I
