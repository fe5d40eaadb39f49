! Keyed files in memory, whose names define the keys.
OPEN (1)"*memory*;10,[1:1:2:D]"
FOR I=1 TO 3; WRITE (1,KEY="K"+STR(I))"R"+STR(I),DIM(5000,"x"); NEXT I
READ (1,KEY="K2")A$,B$; PRINT A$,LEN(B$)         ! => R2 5000
PRINT KEF(1),KEF(1,KNO=1),KEL(1)                 ! => K1R3R1
PRINT FIN(1,"KEY_DEFINITION")," ",FIN(1,"NUMREC")  ! => 10,[1:1:2:"D"] 3
REMOVE (1,KEY="K1",KNO=0); PRINT KEF(1)          ! => K2
PURGE (1); WRITE (1,KEY="Z")"z"
READ (1,KEY="Z")A$; PRINT A$,KEL(1)              ! => zZ
OPEN (2)"*memory*;10"
READ (2,END=EMPTY)A$; PRINT "not reached"
EMPTY: PRINT "another one"                       ! => another one
