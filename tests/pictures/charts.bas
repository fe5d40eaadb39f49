! Saves pictures of all kinds of charts with all their labels: -ARG COLUMNS LINES
W=NUM(ARG(1)),H=NUM(ARG(2))
TERMINAL_SIZE W,H
KINDS$="COLUMN,BAR,STACK,LINE,AREA,RIBBON,SCATTER,PIE,"
NAME: P=POS(","=KINDS$); IF P=0 THEN END
FOR D=2 TO 3
CHART 50,@(0,0,W,H),FORMAT=STR(D)+"D"+KINDS$(1,P-1)
CHART LOAD 50,"North=12,18,9,22|South=7,11,15,13|West=3,-4,8,10|"
C=50; C'Title1$="Tons by quarter"; C'Title2$="in all shops"; C'Footer$="Source: the books"
C'XAxisTitle$="Quarter"; C'YAxisTitle$="Tons"; C'ZAxisTitle$="Region"; C'PointText$="Q1|Q2|Q3|Q4|"
SAVE CONTROL 50,KINDS$(1,P-1)+STR(D)+".bmp"
CHART REMOVE 50
NEXT D
KINDS$=KINDS$(P+1); GOTO NAME
