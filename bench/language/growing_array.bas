! Appends to an array that grows with its data.
DIM A[0]
FOR R=1 TO 10
REDIM A[0]
FOR I=1 TO 100000
REDIM A[I]
A[I]=A[I-1]+I
NEXT I
NEXT R
PRINT A[100000]
