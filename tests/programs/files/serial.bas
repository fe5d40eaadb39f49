! Text files: which bytes are written, and how they are read.
SETERR *PROCEED
SERIAL "T1"
OPEN (1)"T1"
PRINT (1)"A"
PRINT ERR                            ! =>  13
LOCK (1)
WRITE (1)"AB",12.5
F$="T1"; GOSUB SHOW                  ! =>
PRINT (1)"A",5; PRINT (1)-5; PRINT (1)"ABCDE",@(1),"X"
PRINT IND(1,ERR=*NEXT)
PRINT ERR                            ! =>  2
CLOSE (1)
GOSUB SHOW                           ! => 41428A31322E358A0D0A4120350D0A2D350D0A41584344450D0A
SERIAL "T1"
PRINT ERR                            ! =>  12

! A field list that is longer than the record, and a shorter one
OPEN (1)"T1"
READ (1)A$,N,B$; PRINT A$,N,"[",B$,"]"  ! => AB 12.5[]
CLOSE (1); OPEN (1)"T1"
READ RECORD (1)R$; PRINT HEX(R$)     ! => 41428A31322E358A
READ (1)N
PRINT ERR                            ! =>  26
READ (1)A$; PRINT A$                 ! => -5
CLOSE (1)

! Line ends and the end of the file
OPEN LOCK (2,RECORD_SIZE=1)"T1"; PURGE (2)
PRINT (2)"ab"; PRINT (2)"c"+$0D$+"d"+$0A$+"e",; PRINT (2)$1A$,
CLOSE (2); GOSUB SHOW                ! => 61620D0A630D640D0A651A
OPEN (1)"T1"
READ (1)A$; PRINT HEX(KEC(1)),HEX(KEF(1)),HEX(KEL(1))  ! => 00000004000000000000000B
READ (1)A$; PRINT HEX(A$)            ! => 630D64
READ (1)A$; PRINT A$                 ! => e
READ (1,END=*PROCEED)A$; PRINT ERR      ! =>  2
READ (1,IND=0)A$; PRINT A$           ! => ab
READ (1,KEY=KEC(1))A$; PRINT HEX(A$),IND(1)  ! => 630D64 2
READ (1,IND=5)A$; PRINT ERR          ! =>  2
READ (1,KNO=1)A$; PRINT ERR          ! =>  32
READ (1,RNO=0)A$; PRINT ERR          ! =>  41
CLOSE (1)

! With 'TB', statements with a position or a size read bytes.
SET_PARAM 'TB'; OPEN (1)"T1"
READ RECORD (1,IND=1,SIZ=3)R$; PRINT HEX(R$),IND(1)  ! => 620D0A 4
CLOSE (1); SET_PARAM -'TB'

! Writing continues after the last line, replaces an end-of-file mark, and changes nothing else.
OPEN LOCK (1)"T1"; PRINT (1)"f"
READ (1,KEY=$00000000$)A$; PRINT ERR  ! =>  13
READ (1)A$; PRINT ERR                ! =>  13
PRINT (1)"g"; CLOSE (1); GOSUB SHOW  ! => 61620D0A630D640D0A65660D0A670D0A

! A file is emptied and filled again.
OPEN (1)"T1"
PURGE (1); PRINT ERR                 ! =>  82
UNLOCK (1); PRINT ERR                ! =>  14
LOCK (1); PURGE (1); WRITE (1)"new"; UNLOCK (1)
WRITE (1)"late"; PRINT ERR           ! =>  13
CLOSE (1); GOSUB SHOW                ! => 6E65778A0D0A
END

SHOW:
OPEN (9,RECORD_SIZE=1,ERR=BUSY)F$
F$=F$; READ RECORD (9,SIZ=1000,END=*PROCEED)R$; PRINT HEX(R$); CLOSE (9); RETURN
BUSY: PRINT ""; RETURN
