! terminals: remote
! A program locks a record on the client's machine by EXTRACT. Events that run meanwhile find it locked.
DEF CLASS "Counter"
PROPERTY Sold,Refused
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"; O=NEW("Counter"); ON EVENT FROM S PROCESS O
KEYED "[rmt]stock",5,0,-60; OPEN (1)"[rmt]stock"
FOR I=1 TO 3
WRITE (1,KEY="bolt")99; O'Sold=0; O'Refused=0
ON I-1 GOSUB BY_KEY,IN_ORDER,KEPT
ENABLE EVENT TIME_OF_DAY=.02
WHILE O'Refused=0; WAIT .02; WEND; PRINT O'Sold
WRITE (1,KEY="bolt")LEFT-1
WHILE O'Sold=0; WAIT .02; WEND; DISABLE EVENT TIME_OF_DAY
READ (1,KEY="bolt")LEFT; PRINT LEFT+O'Sold
NEXT I
! =>  0
! =>  98
! =>  0
! =>  98
! =>  0
! =>  98
END
BY_KEY: EXTRACT (1,KEY="bolt")LEFT; RETURN
IN_ORDER: READ (1,KEY="",ERR=*PROCEED); EXTRACT (1)LEFT; RETURN
KEPT: LEFT=99; WRITE LOCK (1,KEY="bolt")LEFT; RETURN
TICK: EXTRACT (1,KEY="bolt",ERR=BUSY)LEFT; WRITE (1,KEY="bolt")LEFT-1; Sold++; RETURN
BUSY: Refused++; RETURN
