! Random programs have the same result on a partner's keyed file and on a local one.
! beside: mkdir public; exec "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public
OPEN (1,TIM=20)"[tcp]127.0.0.1;"+ENV("PORT"); CLOSE (1)
SERIAL "public/text"; OPEN LOCK (1)"public/text"; PRINT (1)"one and twenty"; PRINT (1)"words"; CLOSE (1)
SHELL WAIT "python3 programs.py"                            ! => 40 of 40 did the same

! A retried statement gets the same record of the partner's file, separately for each channel, and no record twice.
KEYED "public/list",1,0,-9; OPEN (2)"public/list"; FOR I=1 TO 6; WRITE (2,KEY=STR(I))STR(I); NEXT I; READ (2,KEY="3")A$
PROCESS SERVER "HQ" OPEN "[tcp]127.0.0.1;"+ENV("PORT"); OPEN (1)"[rpc:HQ]list"
SETERR AGAIN; DIM V[0]; BAD=1; PRINT MID(READ_RECORD(1),1,1),V[BAD],MID(READ_RECORD(1),1,1) ! => 1 02
BAD=1; A$=MID(READ_RECORD(2),1,1)+MID(READ_RECORD(1),1,1)+STR(V[BAD]); PRINT A$ ! => 430
! The same holds for statements with functions that read several records, and for the items after a printed one.
BAD=1; A$=FNTWO$+STR(V[BAD]); PRINT A$ ! => 450
READ (1,KEY="1")A$; BAD=1; PRINT FNTWO$,V[BAD],FNTWO$ ! => 23 045
READ (1,KEY="1")A$; BAD=1; WRITE (2,KEY="7")FNTWO$,V[BAD]; READ (2,KEY="7")A$; READ (1)B$; PRINT A$,B$ ! => 234
! A partner that no longer waits for a record doesn't block it for others.
WRITE (2,KEY="8")0; EXTRACT (2,KEY="8")N; EXTRACT (1,KEY="8",RETRY=0,ERR=GAVE_UP)N; PRINT "not here"
GAVE_UP: WAIT .2; READ (2,KEY="8")N; X=TIMER(0)
FOR I=1 TO 50; EXTRACT (2,KEY="8")N; WRITE (2)N+1; NEXT I; PRINT N,TIMER(1)<2 ! =>  49 1
! A condition reads on, fails and is retried: the body still removes the loop's record.
KEYED "public/articles",[1:1:1],[2:1:2],0,-9; CLOSE (1); OPEN (1)"[rpc:HQ]articles"; OPEN (3)"public/articles"
FOR I=1 TO 6; WRITE (1)STR(I),STR(20-I); NEXT I; READ (1,KEY="",KNO=0,DOM=*NEXT)A$
SELECT A$ FROM 1,KNO=0 WHERE FNAGAIN
PRINT A$,; IF MOD(NUM(A$),2) THEN REMOVE (1)
NEXT RECORD
SELECT A$ FROM 1,KNO=0 BEGIN ""
PRINT " ",A$,
NEXT RECORD
PRINT ""                                                    ! => 123456 2 4 6
! An error handler skips a record that another user has locked.
EXTRACT (3,KEY="4")A$; SET_PARAM 'WT'=0; SETERR SKIP; SELECT A$ FROM 1,KNO=0 BEGIN ""
PRINT A$,; IF L++>9 THEN BREAK
GO_ON: NEXT RECORD
PRINT ""; SETERR AGAIN; CLOSE (3); L=0                      ! => 26
! It may also read other records before it retries the loop.
SETERR LOOK_UP; SELECT A$ FROM 1,KNO=0 BEGIN "" WHERE FNAGAIN
PRINT A$,; IF A$="4" THEN REMOVE (1); WRITE (1)"5",15
NEXT RECORD
PRINT ""; SETERR AGAIN                                      ! => 246
! Before each read, a trigger program runs a loop by another key.
SET_CHANNEL (1)PROGRAM "look"
SELECT A$,N FROM 1,KNO=1 BEGIN ""
PRINT A$,; WRITE (1)A$,STR(N+3); IF L++>9 THEN BREAK
NEXT RECORD
PRINT ""                                                    ! => 652
! It does so again when the loop is retried.
SELECT A$ FROM 1,KNO=0 BEGIN "" WHERE FNAGAIN
PRINT A$,
NEXT RECORD
PRINT ""                                                    ! => 256
! A trigger program looks for a missing key, which doesn't keep a retried READ from its record.
CLOSE (1); OPEN (1)"[rpc:HQ]articles"; READ (1,KEY="2",KNO=0)A$; SET_CHANNEL (1)PROGRAM "miss"
BAD=1; A$=MID(READ_RECORD(1),1,1)+STR(V[BAD]); PRINT A$     ! => 50
! The trigger program also reads before the retry of a loop that has no BEGIN.
CLOSE (1); OPEN (1)"[rpc:HQ]articles"; SET_CHANNEL (1)PROGRAM "peek"
SELECT A$ FROM 1,KNO=0 WHERE FNAGAIN
PRINT A$,; IF A$="2" THEN REMOVE (1)
NEXT RECORD
PRINT " ",KEF(1,KNO=0)                                      ! => 256 5
! A text file can't return to a line, so the lines that a condition has read before a retry come from here.
CLOSE (1); OPEN INPUT (1)"[rpc:HQ]text"; SELECT A$ FROM 1 WHERE FNAGAIN
PRINT A$,", ",
NEXT RECORD
PRINT ""                                                    ! => one and twenty, words, 
! The program leaves more loops by GOTO than a request can name.
CLOSE (1); OPEN (1)"[rpc:HQ]articles"; N=0
MORE: N++; GOSUB LOOK
FOUND: IF N<1010 THEN GOTO MORE
PRINT N                                                     ! =>  1010
END
LOOK: SELECT A$ FROM 1,KNO=0 BEGIN ""
GOTO FOUND
NEXT RECORD
AGAIN: BAD=0; RETRY
SKIP: READ (1,KEY="5",DOM=*NEXT)B$
GOTO GO_ON
LOOK_UP: READ (1,KEY="6",KNO=0)B$; RETRY
DEF FNAGAIN
TRIES++; IF MOD(TRIES,2) THEN READ (1,END=*NEXT)B$
BAD=MOD(TRIES,2); N=V[BAD]; RETURN 1
END_DEF
DEF FNTWO$
LOCAL X$,Y$; READ (1)X$; READ (1)Y$
RETURN X$+Y$
END_DEF
