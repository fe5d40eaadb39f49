! calls.bas -ARG open|closed
! 500 calls of a program that opens a file, writes a record and closes the file. The main program has it open
! all the time, or not.
KEYED "orders",9,0,100,OPT="1"; IF ARG(1)="open" THEN OPEN (1)"orders"
BOOK$=PROGRAM_LINE(-3)+";BOOK"
FOR I=1 TO 500; CALL BOOK$,I; NEXT I
PRINT "500 calls"; WAIT 0
END
BOOK: ENTER I
OPEN (2)"orders"; WRITE (2,KEY=STR(I:"000000000"))"x"; CLOSE (2)
EXIT
