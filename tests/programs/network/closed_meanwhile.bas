! An event closes the terminal at which a statement waits for input: the statement fails, and the program continues.
! beside: python3 client.py
DEF CLASS "Clock"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"; L=NEW("Clock"); ON EVENT FROM S PROCESS L
FOR %HOW=1 TO 7
OPEN (9)"[tcp];0;BINDTO=127.0.0.1"; U$=KEF(9); U$="[tcp]127.0.0.1;"+U$(11,POS(";"=U$(11))-1)
OPEN (2)U$; READ (9)A$; C=IND(9); OPEN (1)"[tcp]x;0;SOCKET="+STR(C); TERMINAL (1)80,25
OPEN (4)U$; READ (9)A$; C=IND(9); OPEN (3)"[tcp]x;0;SOCKET="+STR(C); TERMINAL (3)80,25
SETERR GONE; ENABLE EVENT TIME_OF_DAY=.1
IF %HOW=1 OR %HOW=4 THEN INPUT (1)"Name: ",A$
IF %HOW=2 OR %HOW=5 THEN READ (1)A$
IF %HOW=3 OR %HOW=6 THEN OBTAIN (1)A$
ACCEPT (1)A$
PRINT "was answered"
GONE: PRINT ERR,%HOW; SETERR 0; IF %HOW<7 THEN CLOSE
! =>  14 1
! =>  14 2
! =>  14 3
! =>  14 4
! =>  14 5
! =>  14 6
! =>  14 7
NEXT
! The last round closed only this terminal: the others still work.
PRINT (4)"Ann"; INPUT (3)"Name: ",A$; PRINT A$              ! => Ann
! A shell command may run when a terminal is closed, and the program may end while it waits for input.
MNEMONIC (3)'*R'="echo closed >closed"; CLOSE (3); SHELL WAIT "until [ -s closed ]; do sleep .05; done"
OPEN (1)"closed"; READ (1)A$; PRINT A$                      ! => closed
CLOSE
FOR I=1 TO 2; SHELL WAIT "$VLT_BUILD/vltwin ends -ARG "+STR(I)+" </dev/null; echo $?"; NEXT
! => 0
! => 1
! An event may also close the terminal of a client with windows while a message box waits for an answer there.
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"; READ (1,TIM=20)A$; REDIRECT 1; TERMINAL WINDOW (0)80,25
%HOW=8; SETERR CLOSED; ENABLE EVENT TIME_OF_DAY=.1; MSGBOX "Are you there?"
PRINT "was answered"
CLOSED: PRINT ERR                                           ! =>  14
END
TICK: IF %HOW=8 THEN OPEN (9,ERR=LATER)"asked"; CLOSE (9); REDIRECT
DISABLE EVENT TIME_OF_DAY; IF %HOW<4 THEN CLOSE ELSE IF %HOW<8 THEN CLOSE (1)
LATER: RETURN
