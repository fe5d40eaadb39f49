! terminals: remote
! [rmt]: files and commands on the user's machine.
SETERR *PROCEED
SERIAL "[rmt]notes.txt"; PRINT ERR                          ! =>  0
SERIAL "[rmt]notes.txt"; PRINT ERR                          ! =>  12
OPEN LOCK (1)"[rmt]notes.txt"; PRINT (1)"one"; WRITE (1)"two",2; CLOSE (1)
OPEN (1)"[rmt]notes.txt"; READ RECORD (1)A$; PRINT A$; READ (1)A$,N; PRINT A$,N ! => one
! => two 2
READ (1,END=DONE)A$
DONE: CLOSE (1); ERASE "[rmt]notes.txt"; OPEN (1)"[rmt]notes.txt"; PRINT ERR ! =>  12
KEYED "[rmt]stock",6,0,-200; OPEN (1)"[rmt]stock"
WRITE (1,KEY="A1")"Table",5; WRITE (1,KEY="B2")"Chair",0; READ (1,KEY="B2")A$,N
PRINT KEF(1),KEL(1),A$,N,FIN(1,"KEY_SIZE")                  ! => A1B2Chair 06
DEFCTL (1)"x"=5; E=ERR; DEFCTL WINDOW (1)"x"=*; PRINT E,ERR ! =>  17 99
WRITE (1,KEY="B2",DOM=THERE)"x"; PRINT "written"
THERE: LOCK (1); UNLOCK (1); CLOSE (1); REFILE "[rmt]stock"
OPEN (1)"[rmt]stock"; READ (1,END=EMPTY)A$; PRINT "full"
EMPTY: CLOSE (1)
SHELL WAIT "[rmt]echo made by a command >made.txt"
OPEN (1)"[rmt]made.txt"; READ (1)A$; PRINT A$; CLOSE (1)    ! => made by a command
EXECUTE "[rmt]DIRECTORY ""sub"""
OPEN (1)"[rmt]sub"; PRINT "a folder"; CLOSE (1)            ! => a folder
OPEN (1)"[rmt]none/none"; PRINT ERR                         ! =>  61
SHELL WAIT "echo hello"                                     ! => hello
! Objects there: a whole chain of calls is one request, and arrays are sent before it.
X=NEW("[rmt]list"); PRINT X<0                               ! =>  1
DIM A[3],B$[1:2]; A[2]=7.5; B$[1]="a""b"+$0A$
PRINT X'Sum(A{ALL}),X'Last$(B$[1],B${ALL})                  ! =>  7.5a"b|
! Numbers keep their value there, with any decimal point and precision, and with more digits than a constant can have.
SET_PARAM 'DP'=44,'TH'=46,'!D'; PRECISION 4; C=NUM("4901542032375181"); DEF OBJECT V,"[rmt]*VARARRAY"; V'CreateVector(1.2345,C)
A[1]=.0005; PRINT X'Sum(A{ALL}),V'GetData(0),V'GetData(1)=C ! =>  7,5005 1,2345 1
SET_PARAM 'DP'=46,'TH'=44,-'!D'; PRECISION 2; A[1]=0
PRECISION 0; N=V'GetData(1); DEF OBJECT P,@(2.5,3,9,1),"[rmt]QLabel"; PRECISION 2; N=V'GetData(1)
DEF OBJECT Q,@(2.5,3,9,1),"[rmt]QLabel"; PRINT P'x=Q'x; DROP OBJECT P; DROP OBJECT Q ! =>  1
X'Name$="Ann"; PRINT X'Name$,X'Own'Name$                    ! => AnnAnn
PRINT X'None; PRINT ERR                                     ! =>  88
DROP OBJECT X; PRINT X'Name$; PRINT ERR                     ! =>  95
PRINT SYSTEM_INFO(88)                                       ! =>  15
! Information that only that machine has, and information that it sends by itself
PRINT LEN(WINDOW_INFO(0)),TEXT_WIDTH("ii",FONT="Arial,1")<TEXT_WIDTH("WW",FONT="Arial,1"),POS(","='FONT'(LIST *))>0 ! =>  64 1 1
MULTI_MEDIA "play none.wav",A$; PRINT A$                    ! => There is no sound none.wav
DEF OBJECT S,"[rmt]*system"; ON EVENT "Timeout" FROM S PREINPUT 700
EXECUTE "[rmt]ENABLE EVENT TIME_OF_DAY=.1"; WAIT .5; INPUT A$; PRINT CTL ! =>  700
EXECUTE "[rmt]DISABLE EVENT TIME_OF_DAY"
OPEN (1)"*bitmap*"; PRINT (1)'RECTANGLE'(0,0,100,100),; SAVE FILE (1) TO "[rmt]page.png"; CLOSE (1)
OPEN (1)"[rmt]page.png"; READ RECORD (1,SIZ=4)A$; PRINT A$(2,3) ! => PNG
CLOSE (1); OPEN (1,IOL=*)"[rmt]page.png"; PRINT ERR         ! =>  84
! A full disk on that machine is reported by CLOSE.
SHELL WAIT "[rmt]prlimit --fsize=20000: --pid $PPID"
SERIAL "[rmt]long.txt"; OPEN LOCK (1)"[rmt]long.txt"
FOR I=1 TO 9; PRINT (1)DIM(3000,"x"); NEXT
CLOSE (1); PRINT ERR                                        ! =>  15
SHELL WAIT "[rmt]prlimit --fsize=unlimited: --pid $PPID"
CLOSE (1); OPEN (1)"[rmt]long.txt"
N=0; WHILE 1; READ (1,END=*BREAK)A$; N=N+LEN(A$); WEND; CLOSE (1); PRINT N ! =>  27000
