! Lock contention: several processes sell from one record at full speed, and none waits so long that it gets an error.
KEYED "stock",[1:1:2],0,-60; OPEN (1)"stock"; WRITE (1)"A1",1000000
FOR I=1 TO 6; SHELL """$VLT_BUILD/vltwin"" seller -ARG "+STR(I)+" &"; NEXT I
FOR I=1 TO 6
NOT_YET: WAIT .05; OPEN (2,ERR=NOT_YET)"sold"+STR(I); READ (2)N,BAD; CLOSE (2); SOLD+=N; FAILED+=BAD
NEXT I
READ (1,KEY="A1")N$,Q; PRINT 1000000-Q-SOLD,FAILED ! =>  0 0
