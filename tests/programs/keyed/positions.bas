! The position of a channel, and what the key functions return there, in all file formats.
DIM O$[3],S[3]
O$[1]="0"; S[1]=20; O$[2]="0"; S[2]=-20; O$[3]="1"; S[3]=20
FOR F=1 TO 3
N$="F"+STR(F)
KEYED N$,4,0,S[F],OPT=O$[F]
OPEN (1)N$
K$=KEL(1,ERR=EMPTY)
EMPTY: L$="empty "+STR(ERR)
FOR I=1 TO 4
WRITE (1,KEY=CHR(64+I))"r"+CHR(64+I)
NEXT I
READ (1,KEY="B")R$
L$=L$+", at B "+KEC(1)+KEY(1)+KEN(1)+KEP(1)+KEF(1)+KEL(1)
READ (1)R$; L$=L$+", next "+R$
READ (1)R$; READ (1,END=BEHIND)R$
BEHIND: READ (1,ERR=STILL)R$
STILL: L$=L$+", end "+STR(ERR)
READ (1,KEY="AB",DOM=MISSING)R$
MISSING: L$=L$+", before "+KEY(1)
READ (1)R$; L$=L$+" "+R$
EXTRACT (1,KEY="C")R$; READ (1)R$; L$=L$+", held "+R$+" "+KEY(1)
REMOVE (1,KEY="C"); READ (1)R$; L$=L$+", removed "+R$
READ (1,RNO=2)R$; L$=L$+", number "+R$+STR(RNO(1))
I=IND(1,KEY="B"); READ (1,IND=I)R$; L$=L$+", index "+R$
READ (1,KEY="A",POSITION=2)R$; L$=L$+", skipped "+R$+" "+KEY(1)
READ (1,KEY="A",POSITION=9)R$; K$=KEP(1,ERR=GONE)
GONE: L$=L$+", off the end "+STR(ERR)
READ (1,END=BACK)R$
BACK: L$=L$+" "+KEP(1)
PRINT L$
CLOSE (1)
NEXT F
! => empty 2, at B BCDAAD, next rC, end 2, before B rB, held rC D, removed rD, number rB3, index rB, skipped rA D, off the end 2 D
! => empty 2, at B BCDAAD, next rC, end 2, before B rB, held rC D, removed rD, number rB3, index rB, skipped rA D, off the end 2 D
! => empty 11, at B BCDAAD, next rC, end 2, before B rB, held rC D, removed rD, number rB3, index rB, skipped rA D, off the end 2 D
