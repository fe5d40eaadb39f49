! orders.bas -ARG "[odb]source;" ROWS: the table orders has a million rows of five columns.
! Reads rows by key in a mixed order, then rows with the next one, then the first rows in the order of the key, and
! writes new ones. Prints a line at the end of each part; WAIT flushes the output.
OPEN (1)ARG(1)+"orders;KEY=id"; OPEN (2)ARG(1)+"fresh;KEY=id"
READ (1,KEY="1"); ROWS=NUM(ARG(2)); PRINT "start"; WAIT 0

N=1
FOR I=1 TO ROWS
N=MOD(N*54321,1000003)
READ (1,KEY=STR(MOD(N,1000000)+1))ID,CUSTOMER$,ITEM$,PIECES,PRICE
NEXT I
PRINT "by key"; WAIT 0

FOR I=1 TO ROWS
N=MOD(N*54321,1000003)
READ (1,KEY=STR(MOD(N,999999)+1))ID
READ (1)NEXT_ID
NEXT I
PRINT "and the next"; WAIT 0

READ (1,KEY="1")ID
FOR I=1 TO ROWS*10
READ (1)ID,CUSTOMER$,ITEM$,PIECES,PRICE
NEXT I
PRINT "in order"; WAIT 0

FOR I=1 TO ROWS
WRITE (2)I,"C00017","A-100",5,12.5
NEXT I
PRINT "new"; WAIT 0
