! SELECT loops, and errors in them.
KEYED "f",3,0,20; OPEN (1)"f"; FOR I=1 TO 5; WRITE (1,KEY=STR(I:"000"))I; NEXT I
SETERR AGAIN; BAD=2; L$=""
SELECT A FROM 1 BEGIN "" WHERE FNX(A)
L$=L$+STR(A)
NEXT RECORD
PRINT L$ ! => 12345
! A program that continues in another way than by RETRY gets the next record.
SETERR SKIPS; BAD=3; L$=""
SELECT A FROM 1 BEGIN "" WHERE FNX(A)
L$=L$+STR(A)
ON: NEXT RECORD
PRINT L$ ! => 1245
SETERR 0; L$=""
SELECT A FROM 1 BEGIN ""
IF A=3 THEN CONTINUE
L$=L$+STR(A)
NEXT RECORD
PRINT L$ ! => 1245
! A retried SELECT begins with its first record again, and so do loops in its functions.
OPEN (2)"f"; SETERR AGAIN; BAD=3
SELECT A FROM 1 BEGIN MID("001",FNNEXT) WHERE FNNEXT*FNX(A)=5
PRINT A; BREAK ! =>  4
NEXT RECORD
CLOSE (1),(2); SETERR 0
! A file that the loop has opened is closed with it, also if the loop has failed at its start.
BAD=1; SELECT A FROM "f" WHERE FNX(A),ERR=FAILED
PRINT "not here"
NEXT RECORD
FAILED: OPEN (1)"f"; CLOSE (1); PRINT ERR,HEX(OPEN_CHANNELS) ! =>  400000
! The trigger program of its file may end the run then.
SELECT A FROM "f"
SET_CHANNEL (ASC(MID(OPEN_CHANNELS,4,1)))PROGRAM "ends"
BREAK ! => closing
NEXT RECORD
PRINT "not here"
END
AGAIN: BAD=0; RETRY
SKIPS: SETERR SKIPS; GOTO ON
DEF FNX(LOCAL N)
IF N=BAD THEN X=1/0
RETURN 1
END_DEF
DEF FNNEXT
LOCAL N; READ (2)N; RETURN N
END_DEF
