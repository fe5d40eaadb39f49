! orders.bas -ARG shared|locked old|new
! Writes 200,000 records of 100 bytes with keys of 9 digits in a mixed order, reads them by key in that order, and reads
! them in the order of the keys. Prints a line at the end of each part; WAIT flushes the output.
KEYED "orders",9,0,100,OPT=STR(POS(ARG(2)="old new")>1)
IF ARG(1)="locked" THEN OPEN LOCK (1)"orders" ELSE OPEN (1)"orders"
R$=DIM(99,"x")

N=1
FOR I=1 TO 200000
N=MOD(N*54321,200003)
WRITE (1,KEY=STR(N:"000000000"))R$
NEXT I
PRINT "write"; WAIT 0

N=1
FOR I=1 TO 200000
N=MOD(N*54321,200003)
READ (1,KEY=STR(N:"000000000"))R$
NEXT I
PRINT "read by key"; WAIT 0

READ (1,KEY=KEF(1))R$
FOR I=2 TO 200000
READ (1)R$
NEXT I
PRINT "read in order"; WAIT 0
