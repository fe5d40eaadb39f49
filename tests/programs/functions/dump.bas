! DUMP to a file, without the line that contains the program's path.
GOSUB SHOW
STOP
SHOW: A=1.50
Z=0
Q$="say ""hi"""
B$="X"+$07$+$8A$+"Y"+$1B$
C$=DIM(44,$41FE$)
DIM N[1:2,3],T$[2]
N[1,2]=7
N[2,0]=-1
T$[1]="t"
%G=5
SERIAL "dump"
OPEN LOCK (1)"dump"
DUMP (1)
CLOSE (1)
OPEN (1)"dump"
SETERR DONE
REPEAT
READ (1)L$
IF POS("! PGN"=L$)=0 THEN PRINT L$
UNTIL 0
DONE: STOP
! => ! ERR=0, CTL=0, RET=0
! => ! Level=1
! => !  Statement......0160
! => !  GOSUB..........0020
! => A=1.5
! => DIM N[1:2,3]
! => N[1,2]=7
! => N[2,0]=-1
! => B$="X"+$07$+SEP+"Y"+ESC
! => C$="A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"
! => C$+=$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$+"A"+$FE$
! => C$+="A"+$FE$
! => Q$="say ""hi"""
! => DIM T$[2]
! => T$[1]="t"
! => %G=5
