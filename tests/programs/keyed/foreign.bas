! Key files of other systems are refused and stay unchanged.
SERIAL "C.IDX"; OPEN LOCK (1)"C.IDX"; PRINT (1)$FE53$,DIM(300,$00$); CLOSE (1)
OPEN (1,ERR=ISAM)"C.IDX"
ISAM: PRINT ERR                                  ! =>  99
RENAME "C.IDX" TO "C.DAT"; OPEN (1)"C.DAT"; PRINT FIN(1,"FILE_CREATE"); CLOSE (1)  ! => SERIAL "C.DAT"
FOR I=1 TO 3; N$="K"+STR(I)
SERIAL N$; OPEN LOCK (1)N$; PRINT (1)"<<bbx>>",CHR(I*2),DIM(300,$00$); CLOSE (1)
ERR$="opened"; OPEN (1,ERR=REFUSED)N$; CLOSE (1)
PRINT "opened"; GOTO ANOTHER
REFUSED: PRINT ERR
ANOTHER: NEXT I
! =>  99
! => opened
! =>  99
