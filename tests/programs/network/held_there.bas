! terminals: remote
! A record of the client's machine that the program has extracted is locked for an event in its midst.
DEF CLASS "Counter"
PROPERTY Sold,Refused
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"; O=NEW("Counter"); ON EVENT FROM S PROCESS O
KEYED "[rmt]stock",5,0,-60; OPEN (1)"[rmt]stock"; WRITE (1,KEY="bolt")99
EXTRACT (1,KEY="bolt")LEFT; ENABLE EVENT TIME_OF_DAY=.02
WHILE O'Refused=0; WAIT .02; WEND; PRINT O'Sold  ! =>  0
WRITE (1,KEY="bolt")LEFT-1
WHILE O'Sold=0; WAIT .02; WEND; DISABLE EVENT TIME_OF_DAY
READ (1,KEY="bolt")LEFT; PRINT LEFT+O'Sold       ! =>  98
END
TICK: EXTRACT (1,KEY="bolt",ERR=BUSY)LEFT; WRITE (1,KEY="bolt")LEFT-1; Sold++; RETURN
BUSY: Refused++; RETURN
