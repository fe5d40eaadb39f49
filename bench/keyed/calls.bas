! calls.bas -ARG open|closed
! Calls a program 500 times that opens a file, writes a record and closes the file. With "open", the main program has
! the file open all the time.
KEYED "orders",9,0,100,OPT="1"; IF ARG(1)="open" THEN OPEN (1)"orders"
BOOK$=PROGRAM_LINE(-3)+";BOOK"
FOR I=1 TO 500; CALL BOOK$,I; NEXT I
PRINT "500 calls"; WAIT 0
END
BOOK: ENTER I
OPEN (2)"orders"; WRITE (2,KEY=STR(I:"000000000"))"x"; CLOSE (2)
EXIT
