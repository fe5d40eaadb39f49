! Random mnemonics, drawings, strings and positions on all kinds of pages: nothing crashes, and the files are valid.
COUNT=500; IF ENV("VLT_TEST_LONG")>"" THEN COUNT=100000
CODES$="CSFFLFCRBBEBBUEUBREBGSGECPEPSPDFL6L8JLJRJCJDJNJS+S-SLMPMF1B4F0B7"
SETERR *PROCEED
FOR KIND=1 TO 4
  SET_PARAM 'HP'=KIND=2; SEED=KIND; LAST=0
  ON KIND-1 GOSUB WRITER,HARU,PAPER,PICTURE
  FOR I=1 TO COUNT
    GOSUB NEXT_NUMBER; WHAT=MOD(SEED,10)
    IF WHAT<3 THEN GOSUB NEXT_NUMBER; K=MOD(INT(SEED/7),32)*2+1; PRINT (1)CHR(27)+CODES$(K,2),
    IF WHAT>2 AND WHAT<5 THEN GOSUB NEXT_NUMBER; PRINT (1)@(MOD(SEED,90),MOD(INT(SEED/90),70)),
    IF WHAT>4 AND WHAT<7 THEN PRINT (1)"Text ",SEED,
    IF WHAT>6 THEN GOSUB DRAWING
  NEXT I
  PRINT (1)'GE','FF','CPI'(10),"the end"; IF KIND=4 THEN SAVE FILE (1) TO "p4.png"
  CLOSE (1)
NEXT KIND
SHELL WAIT "for i in 1 2 3; do qpdf --check p$i.pdf >/dev/null 2>&1; echo $?; pdftotext p$i.pdf - | grep -c 'the end'; done >out; head -c 4 p4.png | tail -c 3 >>out"
OPEN (1)"out"; FOR I=1 TO 7; READ (1)A$; PRINT A$; NEXT ! => 0
                                 ! => 1
                                 ! => 0
                                 ! => 1
                                 ! => 0
                                 ! => 1
                                 ! => PNG
END
WRITER: OPEN (1)"*pdf*;FILE=p1.pdf"; RETURN
HARU: OPEN (1)"*pdf*;FILE=p2.pdf"; RETURN
PAPER: OPEN (1)"*winprt*;FILE=p3.pdf"; RETURN
PICTURE: OPEN (1)"*bitmap*;DPI=50"; RETURN
NEXT_NUMBER: SEED=MOD(SEED*1103515245+12345,2147483648); RETURN
! A drawing with numbers that mostly make sense
DRAWING: GOSUB NEXT_NUMBER; K=MOD(INT(SEED/64),40)+6; D$=""
FOR J=1 TO MOD(INT(SEED/9),7)+1; GOSUB NEXT_NUMBER
D$=D$+BIN(MOD(INT(SEED/128),IF(MOD(SEED,50)=0,32000,1200)),2); NEXT J
PRINT (1)CHR(27)+"mn"+CHR(K)+CHR(LEN(D$))+D$,
RETURN
