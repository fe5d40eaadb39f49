! The headers of new files in the newer format, and records of the maximum length.
DIM S[2]
FOR F=1 TO 2
N$="N"+STR(F); KEYED N$,4,0,-100,OPT=STR(F)
OPEN (1,RECORD_SIZE=2100)N$; READ RECORD (1)H$; CLOSE (1); S[F]=DEC(H$(37,4))
PRINT H$(1,8)," ",HEX(H$(9,2)),HEX(H$(19,2))," ",HEX(H$(49,10))," ",HEX(H$(2077,2))
NEXT F
! => [Vltky2] 00640004 030800008A0801000101 0001
! => [Vltky2] 00640004 030800088A0801000101 0001
PRINT S[2]-S[1]                                  ! =>  1
KEYED "L1",20,0,-4086,OPT="0"; KEYED "L2",100,0,4000,OPT="1"
FOR F=1 TO 2
N$="L"+STR(F); OPEN (1)N$; K=NUM(FIN(1,"KSZ")); L=NUM(FIN(1,"RSZ"))-1
WRITE (1,KEY=DIM(K,"k"))DIM(L,"x"); READ (1,KEY=DIM(K,"k"))R$
PRINT R$=DIM(L,"x"),FIN(1,"FILE_CREATE"); CLOSE (1)
NEXT F
! =>  1KEYED "L1",20,0,-4086,BSZ=5,OPT="0",SEP=$8A$
! =>  1KEYED "L2",100,0,-4000,BSZ=5,OPT="1",SEP=$8A$
KEYED "I",4,0,50,OPT="1"; OPEN (1)"I"; WRITE (1,KEY="A")"a"
READ (1,IND=512,ERR=NOSLOT)R$
NOSLOT: PRINT ERR                                ! =>  11
READ (1,IND=257,ERR=NOBLOCK)R$
NOBLOCK: PRINT ERR                               ! =>  105
