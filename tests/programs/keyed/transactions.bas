! Transactions in files of the newer format: TRANSACTION BEGIN, SAVE and RESTORE.
KEYED "K",5,0,20,OPT="1"
OPEN (70)"K"; WRITE (70,KEY="A")"first"

TRANSACTION BEGIN
WRITE (70,KEY="A")"second"; WRITE (70,KEY="B")"new"
CLOSE (70,ERR=KEPT)
KEPT: PRINT ERR                      ! =>  14
TRANSACTION RESTORE
READ (70,KEY="A")A$; PRINT A$,KEL(70)  ! => firstA

! PURGE is part of a transaction: RESTORE brings all records back, SAVE keeps those that were written after it.
LOCK (70); TRANSACTION BEGIN; PURGE (70); TRANSACTION RESTORE; PRINT KEF(70)  ! => A
TRANSACTION BEGIN; WRITE (70,KEY="B")"gone"; PURGE (70); WRITE (70,KEY="A")"first"; TRANSACTION SAVE
UNLOCK (70); PRINT KEF(70),KEL(70)   ! => AA

! UNLOCK in a transaction: the changes last until its end. Others can open and read the file, but not write yet.
LOCK (70); TRANSACTION BEGIN; WRITE (70,KEY="B")"mine"; UNLOCK (70); LOCK (70); UNLOCK (70)
SHELL WAIT """$VLT_BUILD/vltwin"" newcomer"; ERASE "first"
WRITE (70,KEY="B")"mine"; TRANSACTION SAVE; PRINT KEL(70)  ! => B

! A called program may read the same file immediately after a change.
WRITE (70,KEY="B")"now"; TRANSACTION BEGIN; WRITE (70,KEY="B")"later"
OPEN (71)"K"; READ (71,KEY="B")A$; CLOSE (71); PRINT A$  ! => later
SELECT B$ FROM "K" BEGIN "B"; NEXT RECORD; PRINT B$      ! => later

! RESTORE unlocks records that were locked since BEGIN, SAVE doesn't.
OPEN (71)"K"; TRANSACTION RESTORE
TRANSACTION BEGIN; EXTRACT (70,KEY="A")A$; TRANSACTION RESTORE
READ (71,KEY="A",TIM=0)A$; PRINT A$  ! => first
TRANSACTION BEGIN; WRITE LOCK (70,KEY="A")"held"; TRANSACTION RESTORE
READ (71,KEY="A",TIM=0)A$; PRINT A$  ! => first
TRANSACTION BEGIN; EXTRACT (70,KEY="A")A$; TRANSACTION SAVE
READ (71,KEY="A",TIM=0,ERR=*NEXT)A$
PRINT ERR                            ! =>  0
CLOSE (71); REMOVE (70,KEY="B")

! A process that ends during a transaction has changed nothing, and prints no message about it.
SHELL WAIT "echo 'OPEN (1)$4B$; TRANSACTION BEGIN; REMOVE (1,KEY=$41$)' | $VLT_BUILD/vltwin"
PRINT KEF(70)                        ! => A

! If an error ends a program, its transaction is rolled back. With EXIT, the transaction stays open.
CALL "fails",ERR=*NEXT
TRANSACTION READ N; PRINT ERR,N,KEL(70) ! =>  40 0A
CALL "begins",ERR=*NEXT
TRANSACTION READ N; PRINT ERR,N         ! =>  5 1
CALL "fails",ERR=*NEXT
PRINT KEL(70); TRANSACTION RESTORE      ! => C

! A transaction that waits for a locked record lets the owner of the lock use the file, unless the transaction has
! changed it before. Then it keeps the file and its changes, through whichever channel the program waits.
KEYED "stock",[1:1:4],0,-60,OPT="1"; OPEN (1)"stock"; OPEN (2)"stock"; WRITE (1)"A001",7; WRITE (1)"B001",1
GOSUB OWNER; TRANSACTION BEGIN; WRITE (1)"A001",50; TRANSACTION SAVE; GOSUB OWNER_ENDS
READ (1,KEY="A001")K$,N; PRINT N       ! =>  50
FOR I=1 TO 2; GOSUB OWNER; TRANSACTION BEGIN; WRITE (1)"B001",2
WRITE (2,RETRY=1,ERR=*NEXT)"A001",0
PRINT ERR,; IF I=1 THEN TRANSACTION RESTORE ELSE TRANSACTION SAVE
GOSUB OWNER_ENDS; READ (1,KEY="A001")K$,N; READ (1,KEY="B001")K$,M; PRINT N,M; NEXT I
                                       ! =>  0 51 1
                                       ! =>  0 52 2
! A transaction that has waited in vain has changed nothing, and its channel can be closed.
GOSUB OWNER; TRANSACTION BEGIN; WRITE (1,RETRY=0,ERR=*NEXT)"A001",0
CLOSE (1); CLOSE (2); TRANSACTION SAVE; GOSUB OWNER_ENDS

! REFILE closes the file at once, so it can't be part of a transaction. It is refused, and the file stays as it was.
TRANSACTION BEGIN; REFILE "stock",ERR=*NEXT
PRINT ERR,; TRANSACTION SAVE; OPEN (1)"stock"; PRINT KEF(1); CLOSE (1)  ! =>  14A001

! A trigger program may change the file when it is closed. In a transaction, the channel then stays open.
OPEN (1)"stock"; SET_CHANNEL (1)PROGRAM "logs"; TRANSACTION BEGIN; CLOSE (1,ERR=*NEXT)
PRINT ERR,; TRANSACTION SAVE; CLOSE (1); OPEN (1)"stock"; PRINT KEL(1); CLOSE (1)  ! =>  14Z001

! Settings for database transactions don't affect these files.
TRANSACTION AUTO OFF
WRITE (70,KEY="C")"at once"
CLOSE (70)
OPEN (1)"K"; PRINT KEL(1)            ! => C
END
OWNER: SHELL """$VLT_BUILD/vltwin"" owner"
NOT_YET: WAIT .02; OPEN (9,ERR=NOT_YET)"held"; CLOSE (9); RETURN
OWNER_ENDS: WAIT .02; OPEN (9,ERR=ENDED)"held"; CLOSE (9); GOTO OWNER_ENDS
ENDED: RETURN
