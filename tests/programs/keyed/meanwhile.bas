! A statement waits for a file that another process has locked in a transaction. Meanwhile, an event reads that file by a
! channel of its own and closes it again, or takes part in the program's transaction.
DEF CLASS "Listener"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
L=NEW("Listener")
KEYED "K",5,0,60,OPT="1"; OPEN (1)"K"; OPEN (2)"K"; WRITE (1,KEY="A")"a"
GOSUB HOLD
WRITE (1,KEY="B")"b"; DISABLE EVENT TIME_OF_DAY
PRINT %SEEN$,KEL(1)                 ! => aH
REMOVE (1,KEY="H"); %WRITES=1; GOSUB HOLD
TRANSACTION BEGIN; WRITE (1,KEY="C",RETRY=9)"c"; DISABLE EVENT TIME_OF_DAY; TRANSACTION SAVE
CLOSE; OPEN (1)"K"
SELECT A$ FROM 1 BEGIN ""; PRINT A$,; NEXT RECORD
PRINT                                ! => abceh
STOP
HOLD: SHELL "printf 'OPEN (1)$4B$; TRANSACTION BEGIN; WRITE (1,KEY=$48$)$68$; SERIAL $54$; WAIT .5; TRANSACTION SAVE\n' | $VLT_BUILD/vltwin"
NOTYET: WAIT .01; OPEN (9,ERR=NOTYET)"T"; CLOSE (9); ERASE "T"
ON EVENT FROM S PROCESS L; ENABLE EVENT TIME_OF_DAY=.1
RETURN
TICK: IF %WRITES THEN WRITE (2,KEY="E",RETRY=9)"e"; RETURN
OPEN (3)"K"; READ (3,KEY="A")A$; CLOSE (3); %SEEN$=A$
RETURN
