! Events, triggers and delete methods don't change what a program's functions return about its last statements.
DEF CLASS "Log" DELETE WRITES
METHOD Opened(PATH$,N) WRITES FOR EVENT "FileOpen"
METHOD Tick() WRITES FOR EVENT "Timeout"
END_DEF
SERIAL "log"; SERIAL "orders"; KEYED "stock",4,0,-50
DEF OBJECT S,"*system"; L=NEW("Log"); ON EVENT FROM S PROCESS L
READ_DATA A,B; P=MATCH("No. 4711","[0-9]+"); DEF CTL=4
ENABLE EVENT OPEN; OPEN (5)"orders"; GOSUB SHOW                    ! =>  5 5orders 4 4 2 3
DISABLE EVENT OPEN; OPEN (1)"stock"; WRITE (1,KEY="A1")"Nut"
OPEN (6)"orders"; SET_CHANNEL (1)PROGRAM "guard"
READ (1,KEY="A1")A$; GOSUB SHOW                                    ! =>  6 1orders 2 4 2 4
READ (5,END=*NEXT)A$
ENABLE EVENT TIME_OF_DAY=.02; N=%TIMES; WHILE %TIMES=N; WAIT .01; WEND; DISABLE EVENT TIME_OF_DAY
GOSUB SHOW                                                         ! =>  6 5orders 2 4 2 5
N=%TIMES; DROP OBJECT L; GOSUB SHOW                                ! =>  6 5orders 2 4 2 6
PRINT %TIMES-N                                                     ! =>  1
END
SHOW: READ_DATA D; P$=PATH(-1)
PRINT LFO,LFA,P$(POS(PATH_MARK=P$,-1)+1),MATCH_LENGTH,CTL,MATCH("x12"),D
RETURN
WRITES: IF %BUSY THEN RETURN
%BUSY=1; %TIMES++; OPEN (9)"log"; READ (9,END=*NEXT)X$
CLOSE (9); READ_DATA X; X=MATCH("abc","b"); DEF CTL=9; %BUSY=0; RETURN
DATA 1,2,3,4,5,6,7,8,9
