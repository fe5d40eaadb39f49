! Saves pictures of charts whose labels have little room.
TERMINAL_SIZE 120,40
MONTHS$="Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec|"
FIRMS$="Miller & Sons Wholesale|Baker Ottinger|Smith Engineering Ltd|Lefevre Brothers|Peter Hansen|"
REGIONS$="North=12,18,9,22|South=7,11,15,13|West=3,6,8,10|"

! Many data sets
FOR SETS=20 TO 80 STEP 30
D$=""; FOR I=1 TO SETS; D$=D$+"Article "+STR(I)+"=3,4,5|"; NEXT I
K$="2DCOLUMN"; GOSUB MAKE; C'Title1$="Articles"; C'Footer$="Source: the books"; GOSUB KEEP
NEXT SETS
K$="3DPIE"; GOSUB MAKE; GOSUB KEEP

! Many points, a few of them with a name
D$="",L$=""; FOR I=1 TO 104; D$=D$+STR(MOD(I*I,97))+","; L$=L$+TBL(I=1,TBL(I=53,"","2026"),"2025")+"|"; NEXT I
K$="2DLINE"; GOSUB MAKE; C'PointText$=L$; GOSUB KEEP
D$="",L$="",M=1,DUE=1
FOR I=1 TO 365; D$=D$+STR(200+INT(90*SIN(I/30)))+","
IF I=DUE THEN L$=L$+MONTHS$(M*4-3,3),DUE=DUE+TBL(M=2,30+MOD(M+(M>7),2),28),M=M+1
L$=L$+"|"; NEXT I
K$="2DAREA"; GOSUB MAKE; C'PointText$=L$; C'YAxisTitle$="Stock"; GOSUB KEEP
K$="2DLINE"; GOSUB MAKE; GOSUB KEEP
K$="2DCOLUMN"; COLS=40,LINES=10; GOSUB MAKE; C'PointText$=L$; GOSUB KEEP

! Long names
D$="Sales=120,80,60,95,40|"
K$="2DCOLUMN"; GOSUB MAKE; C'PointText$=FIRMS$; GOSUB KEEP
K$="3DCOLUMN"; GOSUB MAKE; C'PointText$=FIRMS$; C'XAxisTitle$="Customer"; GOSUB KEEP
K$="2DCOLUMN"; GOSUB MAKE; C'PointText$=FIRMS$; C'Proportions2M=1; GOSUB KEEP
K$="2DCOLUMN"; GOSUB MAKE
L$=""; FOR I=1 TO 5; L$=L$+"A name of some forty letters without end|"; NEXT I; C'PointText$=L$; GOSUB KEEP
FOR D=2 TO 3
D$="The first of all the regions of the country=120,80,60,95,40|The others=50,60,70,80,90|"
K$=STR(D)+"DBAR"; GOSUB MAKE; C'PointText$=REPLACE(FIRMS$,"|"," and Company, Limited|"); C'YAxisTitle$="Customers"
C'XAxisTitle$="Tons"; C'Title1$="A title that tells at length what this chart shows of all customers in the country"
GOSUB KEEP
NEXT D

! Twelve months, four years, and long numbers
D$="Sales=120,80,60,95,40,70,85,99,120,80,60,95|"
K$="2DCOLUMN"; COLS=100,LINES=25; GOSUB MAKE; C'PointText$=MONTHS$; C'Proportions2M=1; GOSUB KEEP
K$="2DCOLUMN"; GOSUB MAKE; C'PointText$=MONTHS$; GOSUB KEEP
D$="Sales=120,80,60,95|"; K$="3DCOLUMN"; GOSUB MAKE; C'PointText$="2023|2024|2025|2026|"; GOSUB KEEP
D$="Sales=412000,80000|"; K$="2DBAR"; GOSUB MAKE; GOSUB KEEP
D$="Sales=412000,-80000|"; K$="2DBAR"; GOSUB MAKE; C'Proportions2M=1; GOSUB KEEP
D$="Sales=12,-95,-4|"; K$="2DSTACK"; GOSUB MAKE; GOSUB KEEP
D$="Sales=0,0|"; K$="2DCOLUMN"; GOSUB MAKE; GOSUB KEEP

! The parts of a stack, and labels at given positions
D$="Wages=230|Rent=6|Post=3|Cars=33|"; K$="2DSTACK"; GOSUB MAKE
FOR I=1 TO 4; C'CurrentSet=I; C'RangeText$=TBL(I-1,"Wages 230","Rent 6","Post 3","Cars 33"); NEXT I; GOSUB KEEP
D$=REGIONS$; K$="2DCOLUMN"; COLS=60,LINES=17; GOSUB MAKE; C'PointText$="Q1|Q2|Q3|Q4|"; C'Title1$="Sales"
C'CurrentSet=1; C'CurrentPoint=0; C'LabelLocation$="15:3"
C'CurrentSet=-1; C'CurrentPoint=-1; C'LabelLocation$="30:0"; GOSUB KEEP

! A dark background
K$="3DCOLUMN"; GOSUB MAKE; C'PointText$="Q1|Q2|Q3|Q4|"; C'Title1$="Sales"; C'BackColour$="RGB:30,40,60"; GOSUB KEEP
K$="2DLINE"; GOSUB MAKE; C'PointText$="Q1|Q2|Q3|Q4|"; C'Title1$="Sales"; C'YAxisTitle$="Tons"
C'BackColour$="BLACK"; C'FaceColourBack$="BLACK"; C'CurrentSet=0; C'CurrentPoint=0; C'TextColour$="WHITE"; GOSUB KEEP
END

MAKE:
IF COLS=0 THEN COLS=80,LINES=20
CHART 50,@(0,0,COLS,LINES),FORMAT=K$; CHART LOAD 50,D$; C=50
RETURN
KEEP:
COUNT=COUNT+1; SAVE CONTROL 50,STR(COUNT:"00")+".bmp"; CHART REMOVE 50; COLS=0
RETURN
