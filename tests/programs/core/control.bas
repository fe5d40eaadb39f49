! Loops, conditions, jumps and blocks.
FOR I=5 TO 1                         ! the body runs once
PRINT I                              ! =>  5
NEXT I
PRINT I                              ! =>  6
FOR I=1 TO 0 STEP -.5
PRINT I,                             ! =>  1 0.5 0-0.5
NEXT I
PRINT I
SWITCH 5
CASE <3
PRINT "A"
CASE >=5
PRINT "B"                            ! => B
DEFAULT
PRINT "C"                            ! => C
END_SWITCH
SWITCH 4
CASE <3
PRINT "A"
CASE >=5
PRINT "B"
END_SWITCH
IF 1=2 THEN PRINT "no"; PRINT "neither"
IF 1=2 THEN PRINT "no" ELSE PRINT "else" END_IF; PRINT "after"  ! => else
                                     ! => after
IF 1 THEN { PRINT "one"              ! => one
PRINT "two" } ELSE { PRINT "no" }    ! => two
FOR I=1 TO 4
IF I=2 THEN CONTINUE
IF I=4 THEN BREAK
PRINT I                              ! =>  1
NEXT I                               ! =>  3
N=3
FOR :N
PRINT N,                             ! =>  1 2 3 3
NEXT
PRINT N
T$="x"
AGAIN: FOR I=1 TO 2
IF NUM(T$,ERR=*BREAK)=5 THEN PRINT "no"
PRINT "round",I                      ! => round 1
NEXT I                               ! => round 2
IF T$="x" THEN T$="7"; GOTO AGAIN
IF T$="7" THEN T$="y"; GOTO AGAIN
FOR I=1 TO 2
T$=MID("1x",I,1)
IF NUM(T$,ERR=*PROCEED)=1 THEN PRINT "one"; PRINT "round",I  ! => one
NEXT I                               ! => round 1
                                     ! => round 2
T$="1"; I=0
WHILE NUM(T$,ERR=*BREAK); I=I+1
IF I=3 THEN T$="x"
WEND
PRINT "left after",I                 ! => left after 3
ON 7 GOTO FIRST,LAST
FIRST: PRINT "first"
LAST: PRINT "last"                   ! => last
GOSUB SUB
PRINT "back"                         ! => back
EXECUTE "GOTO YES"
PRINT "no"
YES: PRINT "yes"                     ! => yes
W=0
WHILE W<3; W=W+1; WEND; PRINT W      ! =>  3
REPEAT; W=W-1; UNTIL W=0; PRINT W    ! =>  0
! Each ELSE belongs to the last IF before it that has none yet.
FOR A=0 TO 1; FOR B=0 TO 1
IF A THEN IF B THEN PRINT "A" ELSE PRINT "B" ELSE PRINT "C"
NEXT B; NEXT A
! => C
! => C
! => B
! => A
SETERR TRAPPED
PRINT 1/0
TRAPPED: PRINT "trapped"             ! => trapped
SETERR *PROCEED
PRINT 1/0; PRINT "went on"           ! => went on
! If a condition fails, the block after it belongs to the failed statement.
IF NUM("x") THEN {
PRINT "no"
} ELSE IF 1 THEN {
PRINT "neither"
} ELSE {
PRINT "nor"
}
SWITCH NUM("x")
CASE 1
PRINT "no"
DEFAULT
PRINT "neither"
END_SWITCH
WHILE NUM("x"); PRINT "no"; WEND
SELECT A$ FROM "nowhere"
PRINT "no"
NEXT RECORD
FOR I=NUM("x") TO 5
PRINT "no"
NEXT I; PRINT "behind all"           ! => behind all
! If the end of a loop fails in a later round, the program has left that loop.
GOSUB FAILING_LOOPS; PRINT "back"      ! => WHILE REPEAT SELECT back
SETERR 0
IF NUM("x",ERR=*PROCEED) THEN {
PRINT "no"
} ELSE {
PRINT "neither"
}
IF NUM("x",ERR=*NEXT) THEN {
PRINT "the next line"                ! => the next line
}
END
SUB: RETURN
FAILING_LOOPS: I=0
WHILE 1/(2-I); I++; WEND
PRINT "WHILE ",; I=0
REPEAT; I++; UNTIL 1/(2-I)>1
PRINT "REPEAT ",
OPEN (1)"*memory*"; WRITE (1)1; WRITE (1)2; WRITE (1)3
SELECT I FROM 1 BEGIN "" WHERE 1/(2-I); NEXT RECORD
PRINT "SELECT ",; CLOSE (1)
RETURN
