! The journal, and the lists of changed files.
SETERR *PROCEED
INDEXED "I1",0,20
TRANSACTION WRITE "nothing is open"
TRANSACTION ENABLE "I1"
OPEN (1)"I1"; PRINT ERR              ! =>  69
TRANSACTION OPEN "J1"
TRANSACTION OPEN "J2"; PRINT ERR     ! =>  13
OPEN (1)"I1"; WRITE (1,IND=0)"a"; WRITE (1,IND=0)"b"; CLOSE (1)
TRANSACTION WRITE "text"
TRANSACTION CLOSE

! Each entry consists of its kind, its length, the previous entry, the channel and the data.
OPEN (1,RECORD_SIZE=1)"J1"; J$=READ_RECORD(1,SIZ=2000,IND=0); CLOSE (1)
PRINT DEC(J$(1,4))=LEN(J$)           ! =>  1
AT=5
WHILE AT<LEN(J$)
SIZE=DEC($00$+J$(AT+1,3)); D$=J$(AT+16,SIZE-16)
IF J$(AT,1)="O" THEN D$="..."
IF J$(AT,1)="o" THEN D$=D$(LEN(D$)-2,3); FIRST=AT-1
PRINT J$(AT,1),DEC(J$(AT+8,4))=BEFORE," ",DEC(J$(AT+12,4))=FIRST," ",HEX(D$)
BEFORE=AT-1; AT=AT+SIZE
WEND                                 ! => O 1  1 2E2E2E
                                     ! => o 1  0 2F4931
                                     ! => A 1  1 618A
                                     ! => B 1  1 618A
                                     ! => A 1  1 628A
                                     ! => c 1  1
                                     ! => U 1  0 74657874
                                     ! => C 1  0
! A file that stays open is also named in the next journal.
TRANSACTION OPEN "J3"; OPEN (1)"I1"; WRITE (1,IND=0)"a"; TRANSACTION CLOSE
TRANSACTION OPEN "J4"; WRITE (1,IND=0)"b"; TRANSACTION CLOSE; CLOSE (1)
OPEN (1,RECORD_SIZE=1)"J4"; J$=READ_RECORD(1,SIZ=2000,IND=0); CLOSE (1); PRINT POS("/I1"=J$)>0  ! =>  1
TRANSACTION DISABLE "I1"; OPEN (1)"I1"; READ (1)A$; PRINT A$  ! => b
CLOSE (1)

! Without files that support transactions, these only begin and end.
TRANSACTION BEGIN; TRANSACTION READ A; TRANSACTION SAVE; TRANSACTION READ B; PRINT A,B  ! =>  1 0

! The list of changed files
TRANSACTION UPDATE "LIST"; TRANSACTION DIRECTORY "."
OPEN (1)"I1"; READ (1)A$; WRITE (1)"c"; WRITE (1)"d"
OPEN (2)"."
SHOW: READ (2,END=SHOWN)A$; IF POS(".log"=A$) THEN L$=A$
GOTO SHOW
SHOWN: OPEN (3)L$; READ (3)A$; PRINT POS("/I1"=A$)>0  ! =>  1
CLOSE (3); CLOSE (1); OPEN (3)L$; PRINT ERR  ! =>  12
OPEN (3)"LIST"; READ (3)A$; PRINT POS("/I1"=A$)>0  ! =>  1
READ (3)A$; PRINT ERR                ! =>  2
