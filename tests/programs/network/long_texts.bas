! Events, reads and errors while a long string is being sent to a client.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); %U$="[tcp]127.0.0.1;"+A$(11,POS(";"=A$(11))-1)
DEF CLASS "Service"
METHOD Came(C) Came FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"; L=NEW("Service"); ON EVENT FROM S PROCESS L
OPEN (2)%U$; READ RECORD (1)A$; WRITE RECORD (2)"ask"; ENABLE EVENT DATA 1; ENABLE EVENT DATA 2
! No other data is written in the middle of the string.
%N=0; WRITE RECORD (1)DIM(20000000,"x"); PRINT "sent"       ! => refused: 0
! => sent
DISABLE EVENT DATA 2; WRITE RECORD (1)"end"
REPEAT; READ RECORD (2)A$; %N=%N+LEN(A$); UNTIL A$(LEN(A$))="d"
PRINT %N                                                    ! =>  20000003
! If the client is removed meanwhile, the rest isn't sent, also not to a new client with the same number.
WRITE RECORD (2)"go"; SETERR *PROCEED
WRITE RECORD (1)DIM(20000000,"x"); PRINT ERR                ! =>  11
DISABLE EVENT DATA 1; READ RECORD (3,TIM=.2)A$; PRINT ERR   ! =>  0
CLOSE (2); CLOSE (3)
! The client gets the whole answer after REMOVE, although its last message hasn't been read completely.
OPEN (2)%U$; REPEAT; READ RECORD (1)A$; UNTIL A$=""; WRITE RECORD (2)"ask, and more"; READ RECORD (1,SIZ=3)A$
WRITE RECORD (1)DIM(2000000,"x"); REMOVE (1); %N=0
READ_ON: READ RECORD (2,END=DONE)A$; %N=%N+LEN(A$); GOTO READ_ON
DONE: PRINT %N                                              ! =>  2000000
END
CAME: ENTER C; READ RECORD (C,TIM=0,ERR=*NEXT)A$; %N=%N+LEN(A$)*(C=2)
IF A$="ask" WRITE RECORD (C,ERR=REFUSED)"answer"
IF A$="go" REMOVE (C); OPEN (3)%U$; WAIT .2
RETURN
REFUSED: PRINT "refused:",ERR; RETURN
