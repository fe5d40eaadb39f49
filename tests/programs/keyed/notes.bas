! Notes in a file never overwrite the names of its keys or its password, without which encrypted data would be lost.
! input: secret
! input: secret
! input: secret
FOR F=0 TO 2
FOR IS_LOCKED=0 TO 1
F$=TBL(IS_LOCKED,"named","locked")+STR(F)
KEYED F$,["NUMBER":1:1:4],["NAME":2:1:10],0,-100,OPT=STR(F)
OPEN LOCK (1)F$; IF IS_LOCKED THEN PASSWORD (1)"secret" AND DATA
FOR I=1 TO 9; WRITE (1)STR(I),"Name "+STR(10-I); NEXT I
L$=F$+", refused:"
FOR I=0 TO 5
DEF ERR=0; DICTIONARY WRITE (1,IND=I,ERR=*NEXT)"made by Anna"
IF ERR THEN L$=L$+" "+STR(I)+" ("+STR(ERR)+")"
NEXT I
CLOSE (1); OPEN (1)F$
READ (1,KNO="NAME",KEY="Name 2")N$; L$=L$+", found "+N$
L$=L$+", not removed:"
FOR I=5 TO 1 STEP -1
DEF ERR=0; DICTIONARY REMOVE (1,IND=I,ERR=*NEXT)
IF ERR=13 THEN L$=L$+" "+STR(I)
NEXT I
CLOSE (1); OPEN (1)F$
N=0; SELECT N$ FROM 1; N=N+1; NEXT RECORD
PRINT L$,", ",STR(N)," records"
CLOSE (1)
NEXT IS_LOCKED
NEXT F
! => named0, refused: 1 (13) 2 (13), found 8, not removed:, 9 records
! => Password for locked0: locked0, refused: 1 (13) 2 (13) 3 (13), found 8, not removed: 3, 9 records
! => named1, refused:, found 8, not removed:, 9 records
! => Password for locked1: locked1, refused: 1 (13), found 8, not removed: 1, 9 records
! => named2, refused:, found 8, not removed:, 9 records
! => Password for locked2: locked2, refused: 1 (13), found 8, not removed: 1, 9 records
