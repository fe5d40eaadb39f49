! Errors in called programs, and the ways to leave such a program.
CALL "fails",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  40
CALL "in_function","A=1/0",ERR=*NEXT
PRINT ERR ! =>  40
CALL "in_function","END",ERR=*NEXT
PRINT ERR ! =>  59
CALL "in_function","N=2",ERR=*NEXT
PRINT ERR ! =>  59
CALL "leaves",13,ERR=TAKEN
PRINT "not here"
TAKEN: PRINT ERR ! =>  13
SETERR HANDLER
CALL "fails"
PRINT "not here"
! =>  40 in the handler
! =>  40 140 in a program that writes errors down
AFTER: PRINT "after the handler"
! => after the handler
SETERR 0
! The system's message about a missing file
CALL "none",ERR=*NEXT
PRINT ERR,RET ! =>  12 258
OPEN (1,ERR=*NEXT)"none"
PRINT ERR,RET ! =>  12 258
RENAME "none" TO "other",ERR=*NEXT
PRINT ERR,RET ! =>  12 258
LOAD DATA "none",ERR=*NEXT
PRINT ERR,RET ! =>  12 258
RENAME CONTROL 1,2,ERR=*NEXT
PRINT ERR ! =>  65
! EXIT 127 repeats the call with the current values of the arguments.
N=0; CALL "again",N; PRINT N ! =>  3
! An error in thousands of nested calls arrives as from a single one.
CALL "endless",ERR=*NEXT
PRINT ERR ! =>  31
! A line that doesn't compile is an error of its own statement, also after a failed one.
SETERR *PROCEED
A=1/0; A$[1,2,3,4]="x"; PRINT ERR ! =>  41
SETERR 0
! The records that the program has locked are unlocked, although its channel is no longer known.
KEYED "stock",[1:1:1],0,20; OPEN (1)"stock"; WRITE (1)"A","x"; CLOSE (1)
CALL "extracts",ERR=*NEXT
OPEN (2)"stock"; EXTRACT (2,KEY="A",ERR=*NEXT)A$; PRINT A$ ! => A
CLOSE (2)
! The program's own handler takes the error.
CALL "handles" ! =>  40 in the program
STOP
HANDLER: PRINT ERR," in the handler"
CALL "reports"
GOTO AFTER
