! Loops by a key with many duplicates change these records, which get longer: each comes once, and keeps its number.
DIM O$[5],S[5]
O$[1]="0"; S[1]=-200; O$[2]="0C"; S[2]=-200; O$[3]="0Z"; S[3]=-200; O$[4]="0X"; S[4]=-40; O$[5]="1"; S[5]=200
FOR F=1 TO 5
  N$="M"+STR(F); KEYED N$,[1:1:4],[2:1:5],0,S[F],OPT=O$[F]
  OPEN (1)N$,(2)N$
  FOR I=1 TO 1000; WRITE (1)STR(I:"0000"),"Ulm",100,""; NEXT I
  FOR CHAN=1 TO 2
    N=0; READ (1,KNO=1,KEY="",DOM=*NEXT)
    WHILE 1
      READ (1,END=*BREAK)NO$,TOWN$,FEE,NOTE$
      WRITE (CHAN)NO$,TOWN$,FEE+10,NOTE$+" raised in "+STR(2025+CHAN)+STR(RND*10^MOD(N,14)); N++
    WEND
    PRINT N,
  NEXT CHAN
  WRONG=0
  FOR I=1 TO 1000
    READ (1,KNO=1,RNO=I)NO$,TOWN$,FEE
    IF NUM(NO$)<>I OR FEE<>120 THEN WRONG++
    WRITE (2)NO$,TOWN$,FEE,DIM(INT(I/7)+1,"x")
  NEXT I
  PRINT WRONG," ",FIN(1,"KEY_OPTIONS")
  CLOSE (1),(2)
NEXT F
! =>  1000 1000 0 0
! =>  1000 1000 0 C0
! =>  1000 1000 0 Z0
! =>  1000 1000 0 X0
! =>  1000 1000 0 1

! With the option X, records of any length keep their places, whatever the sign of the record size is.
KEYED "notes",6,0,60,OPT="0XZ"; OPEN (1)"notes"
WRITE (1,KEY="a")DIM(70,"x"),"end"; WRITE (1,KEY="b")DIM(5000,"y"); READ (1,KEY="a")A$,E$; PRINT LEN(A$),E$  ! =>  70end
READ (1,KEY="b")B$; PRINT LEN(B$),FIN(1,"FILE_CREATE")  ! =>  5000KEYED "notes",6,0,-60,BSZ=2,OPT="XZ0",SEP=$8A$

! Records keep their places in a file of an earlier version, too, as soon as a program uses it exclusively. Programs that
! open it a moment later find all that this program has written.
KEYED "older",[1:1:4],[2:1:5],0,-200,OPT="0"
SHELL WAIT "printf '\000' | dd of=older bs=1 seek=255 conv=notrunc 2>/dev/null"
OPEN (3)"older"; FOR I=1 TO 100; WRITE (3)STR(I:"0000"),"Ulm"; NEXT I
SHELL WAIT "echo 'OPEN (1)$6F6C646572$; WRITE (1)$39393939$,$556C6D$' | $VLT_BUILD/vltwin"  ! "older", "9999", "Ulm"
N=0
FOR I=1 TO 100; WRITE (3)STR(I:"0000"),"Ulm",DIM(180,"x"); NEXT I
FOR I=1 TO 100; READ (3,KNO=1,RNO=I)NO$; IF NUM(NO$)=I THEN N++
NEXT I
PRINT N," ",FIN(3,"NUMREC")  ! =>  100 101
