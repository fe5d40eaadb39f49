! Indexed files: records by number.
SETERR *PROCEED
INDEXED "I1",0,20
OPEN (1)"I1"
WRITE (1,IND=9)"X"
CLOSE (1); F$="I1"; GOSUB SHOW       ! =>  7120014000000000000000A00000000
OPEN (1)"I1"
READ (1,IND=3)A$; PRINT "[",A$,"]"   ! => []
READ (1,IND=10,END=*PROCEED)A$; PRINT ERR  ! =>  2
PRINT KEF(1,ERR=*NEXT)
PRINT ERR                            ! =>  13
PRINT (1)"X"; PRINT ERR              ! =>  1
CLOSE (1)

! A record that is written while another one is read stays when writing continues.
INDEXED "I2",10,20; OPEN (1)"I2"
EXTRACT (1,IND=5)A$; WRITE (1)"K"; WRITE (1,IND=8)"L"
READ (1,IND=5)A$; PRINT A$           ! => K
READ (1,IND=10)A$; PRINT ERR         ! =>  2
WRITE (1,IND=9)"M"; WRITE (1)"N"; PRINT ERR,FIN(1,"NUMREC")  ! =>  210
READ (1,IND=0,POSITION=3)A$; PRINT IND(1)  ! =>  3
CLOSE (1)

! The record size includes the separators.
INDEXED "I3",0,5; OPEN (1)"I3"
WRITE (1)"ABCD"; WRITE (1)"ABCDE"; PRINT ERR  ! =>  1
READ (1,IND=0)A$; PRINT A$           ! => ABCD
PRINT IND(1,ERR=*NEXT)
PRINT ERR                            ! =>  2
CLOSE (1)

! Fields that contain their own length
INDEXED "I4",0,20,SEP=*; OPEN (1)"I4"
WRITE (1)"",5; READ (1,IND=0)A$,N; PRINT "[",A$,"]",N  ! => [] 5
PRINT HEX(READ_RECORD(1,IND=0))      ! => 0081050000000000000000000000000000000000
CLOSE (1); F$="I4"; GOSUB SHOW       ! =>  5320014000000000000000110000000
END

SHOW:
OPEN (9,RECORD_SIZE=1)F$
READ RECORD (9,SIZ=2000)R$; PRINT LEN(R$),HEX(R$(9,14)); CLOSE (9); RETURN
