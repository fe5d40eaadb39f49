! Typical charts: with the default colours, with those of a program, and with twenty data sets. The last one is the picture
! of the first that SAVE CONTROL saves, which has a light background on every desktop.
TERMINAL_SIZE 152,40
YEARS$="North=12300,18100,9700,22100|South=7000,11000,15500,13000|West=3100,6000,8100,10000|East=5000,6900,6400,9000|"
FOR I=1 TO 20; MANY$=MANY$+"Shop "+STR(I)+"="+STR(5+I)+","+STR(7+MOD(I*7,19))+","+STR(9+MOD(I*5,13))+"|"; NEXT I
FOR I=1 TO 11
K$=TBL(I-1,"2DCOLUMN","2DSTACK","2DLINE","2DPIE","3DCOLUMN","2DAREA","2DLINE","2DCOLUMN","2DCOLUMN","2DLINE","2DPIE")
C=I; CHART I,@(MOD(I-1,4)*38,INT((I-1)/4)*13,38,13),FORMAT=K$; CHART LOAD I,TBL(I<9,MANY$,YEARS$)
C'Title1$="Turnover (thousand euros)"; C'PointText$="Q1|Q2|Q3|Q4|"
IF I=7 THEN C'CurrentSet=1; C'TextColour$="YELLOW"; C'CurrentSet=2; C'TextColour$="RGB:255,0,0"  ! against a grey background
IF I=8 THEN C'CurrentSet=1; C'TextColour$="RGB:31,119,180"; C'CurrentSet=2; C'TextColour$="RGB:255,127,14"
NEXT I
SAVE CONTROL 1,"saved.png"
PRINT 'PICTURE'(@X(114),@Y(26),@X(152),@Y(39),"saved.png"),
INPUT *
