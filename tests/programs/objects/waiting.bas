! A statement waits for a record that another process has locked. Events that run meanwhile can't use its channel.
DEF CLASS "Listener"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
L=NEW("Listener")
ON EVENT FROM S PROCESS L
INDEXED "I",0,10
OPEN (1)"I"; WRITE (1)"a"; WRITE (1)"b"
SHELL "(printf 'OPEN (1)$49$; EXTRACT (1,IND=0)A$\n'; until test -e heard; do sleep .05; done) | $VLT_BUILD/vltwin"
FREE: READ (1,IND=0,RETRY=0,BUSY=HELD)A$
GOTO FREE
HELD: ENABLE EVENT TIME_OF_DAY=.1
READ (1,IND=0,RETRY=9)A$; PRINT A$,%TAKEN,IND(1)  ! => a 89 1
STOP
TICK: IF %TAKEN THEN RETURN
READ (1,ERR=*PROCEED)B$
%TAKEN=ERR; IF %TAKEN THEN SERIAL "heard"
RETURN
