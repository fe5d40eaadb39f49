! A trigger program checks, changes or refuses the operations on a channel.
SETERR *PROCEED
OPEN (1)"*MEMORY*"
SET_CHANNEL (1)PROGRAM "checks"
SET_CHANNEL (1)PROGRAM "another"; PRINT ERR  ! =>  11
WRITE (1,KEY="A")"a"
WRITE (1,KEY="B")"other"; READ (1,KEY="B")A$; PRINT A$  ! => a
WRITE (1,KEY="C")"refuse"; PRINT ERR  ! =>  50
WRITE (1,KEY="C")"drop"; READ (1,KEY="C",DOM=*PROCEED)A$; PRINT ERR  ! =>  11
WRITE (1,KEY="C")"long"; PRINT ERR   ! =>  1
%LOG$=""
READ (1,KEY="made",KNO=0,DOM=*NEXT)A$; PRINT A$  ! => by the trigger
READ (1,KEY="gone",DOM=TAKEN)A$
PRINT "not here"
TAKEN: READ (1,IND=1)A$; PRINT A$    ! => a
EXTRACT (1,KEY="A")A$; PRINT A$      ! => a
PRINT %LOG$                          ! => R1made0,1,0 R1gone-1,1,-1 R21,0,-1
PRINT KEY(1),KEC(1)                  ! => my keyA
PRINT IND(1,ERR=*NEXT)
PRINT ERR                            ! =>  26
%LOG$=""; %KEEP=1; CLOSE (1); PRINT ERR  ! =>  51
%KEEP=0; CLOSE (1); PRINT %LOG$      ! => CC
READ (1)A$; PRINT ERR                ! =>  14
OPEN (1)"*MEMORY*"; SET_CHANNEL (1)PROGRAM "checks"
%KEEP=1; CLOSE; PRINT HEX(OPEN_CHANNELS)  ! => 0000
%KEEP=0; CLOSE

! While the trigger program is missing, statements fail, so that nothing changes without it. Afterwards they work again.
OPEN (1)"*MEMORY*"; SET_CHANNEL (1)PROGRAM "capitals"; WRITE (1,KEY="A")"anna"
RENAME "capitals" TO "capitals.old"
WRITE (1,KEY="A")"bob"; PRINT ERR    ! =>  12
READ (1,KEY="A")A$; PRINT ERR        ! =>  12
RENAME "capitals.old" TO "capitals"; READ (1,KEY="A")A$; PRINT A$  ! => ANNA
RENAME "capitals" TO "capitals.old"; SETERR *PROCEED
CLOSE (1); OPEN (1)"*MEMORY*"; CLOSE (1); RENAME "capitals.old" TO "capitals"

! If a trigger program meets a locked record, it is retried with the same record, whatever it did to the variables.
OPEN (1)"*MEMORY*"; SET_CHANNEL (1)PROGRAM "busy"
K$="A"; A$="anna"; WRITE (1,KEY=K$,RETRY=1)A$
READ (1,KEY="A")B$; PRINT B$,K$,%TRIES; CLOSE (1)  ! => annachanged 2

! The record that the trigger program returns after a READ replaces the original.
OPEN (1)"*MEMORY*"; SET_CHANNEL (1)PROGRAM "capitals"
WRITE (1,KEY="A")"anna","x"; WRITE (1,KEY="B")"bob"
READ (1,KEY="A")A$,B$; EXTRACT (1,KEY="A")C$; READ (1,KEY="B")D$
PRINT A$,B$,C$,D$,MID(READ_RECORD(1,KEY="A"),1,4)  ! => ANNAXANNAbobANNA
