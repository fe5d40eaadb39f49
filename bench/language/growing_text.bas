! Appends numbers to a string of a megabyte, and to the strings of an array.
FOR R=1 TO 5
A$=""; DIM P$[99]
FOR I=1 TO 150000
N$=STR(I)
A$=A$+N$+","
P$[MOD(I,100)]=P$[MOD(I,100)]+N$+","
NEXT I
NEXT R
PRINT LEN(A$),LEN(P$[0]),LEN(P$[99])
