! *MEMORY* files: reading by key, by position and in sequence.
SETERR *PROCEED
OPEN (1)"*MEMORY*"
WRITE (1,KEY="B")"b"; WRITE (1,KEY="A")"a"; WRITE (1,KEY="C")"c"; PRINT FIN(1,"NUMREC")  ! => 3
READ (1,IND=0)X$; PRINT X$,          ! => abc 2 1
READ (1)X$; PRINT X$,
READ (1)X$; PRINT X$,
READ (1,END=*PROCEED)X$; PRINT ERR,ERROR_LINE>0
E=ERROR_LINE
PRINT KEL(1)                         ! => C
WRITE (1,KEY="A",DOM=*PROCEED)"z"; PRINT ERR,ERROR_LINE>E  ! =>  11 1
READ (1,KEY="A")X$; PRINT X$         ! => a
READ (1,KEY="AA")X$; PRINT ERR       ! =>  11
READ (1)X$; PRINT X$                 ! => b
EXTRACT (1,KEY="B")X$; WRITE (1)"b2"; READ (1,KEY="B")X$; PRINT X$  ! => b2
INSERT (1,KEY="D"); PRINT ERR        ! =>  84
SET_CHANNEL (1)IOL=LAYOUT
A$="d"; N=4; INSERT (1,KEY="D"); N=5; INSERT (1,KEY="D"); PRINT ERR  ! =>  11
N=6; UPDATE N TO (1,KEY="D"); READ (1,KEY="D"); PRINT "[",A$,"]",N  ! => [] 6
UPDATE (1,KEY="E"); PRINT ERR        ! =>  11
REMOVE (1,KEY="A"); READ (1,IND=0)X$; PRINT X$,KEF(1)  ! => b2B
PRINT (1)"text"; READ (1)X$; PRINT ERR,IND(1)  ! =>  2 3
READ RECORD (1,IND=3)X$; PRINT HEX(X$)  ! => 746578740A

! Reading in sequence between two keys
FOR I=1 TO 9; WRITE (1,KEY="K"+STR(I))"name"+STR(I),I; NEXT I
SELECT A$,N FROM 1 BEGIN "K3" END "K6" WHERE N<>5
PRINT A$,N,                          ! => name3 3name4 4name6 6
NEXT RECORD
PRINT
SELECT A$ FROM 1 BEGIN "X"
PRINT "never"
NEXT RECORD
PURGE (1); PRINT KEF(1,ERR=*NEXT)
PRINT ERR,FIN(1,"NUMREC")            ! =>  20
CLOSE (1)

! KEP( returns the key before the current record. After EXTRACT it returns the record's own key.
OPEN (1)"*MEMORY*"; FOR I=1 TO 3; WRITE (1,KEY=CHR(64+I))I; NEXT I
READ (1,KEY="B")X$; PRINT KEP(1),; EXTRACT (1,KEY="B")X$; PRINT KEP(1),  ! => ABB
READ (1,KEY="BB")X$; PRINT KEP(1)
END
LAYOUT: IOLIST A$,N
