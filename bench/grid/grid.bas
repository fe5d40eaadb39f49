! grid.bas -ARG ROWS all|rows|empty|typed: works with a grid of 8 columns and 1000 by 700 pixels. Each line of the file
! "times" has a task and its seconds.
ROWS=NUM(ARG(1)); TASK$=ARG(2); PRECISION 6
SERIAL "times"; OPEN (2)"times"; LOCK (2)
W=10; GRID 10,@(0,0,10,2),SEP=","; G=10; G'Width=1000; G'Height=700
G'ColumnsWide=8
IF TASK$="empty" THEN QUIT
FOR I=1 TO MIN(ROWS,1000)
LINE$="Article "+STR(MOD(I*7919,ROWS):"000000")+",Bath,"+STR(MOD(I*31,977))+",0"+STR(MOD(I,9)+1)+"/03/1"+STR(MOD(I*7,10))+",1.25,2,3,x;"
BLOCK$=BLOCK$+LINE$
NEXT
IF TASK$="rows" THEN GOTO BY_ROWS

FOR I=1 TO MAX(ROWS/1000,1); ALL$=ALL$+BLOCK$; NEXT
T=TIM; GRID LOAD 10,0,0,ALL$; GOSUB SHOW; PRINT (2)"filled and shown ",(TIM-T)*3600
IF TASK$="typed" THEN GRID GOTO 10,2,3; GOTO TYPED
ALL$=""
T=TIM; FOR I=1 TO 1000; GRID GOTO 10,1,MOD(I*41,ROWS)+1; GOSUB SHOW; NEXT; PRINT (2)"a step of scrolling ",(TIM-T)*3.6
T=TIM; G'Sort=1; GOSUB SHOW; PRINT (2)"sorted by text ",(TIM-T)*3600
G'Row=0; G'Column=3; G'CellFormat$="####0"
T=TIM; G'Sort=3; GOSUB SHOW; PRINT (2)"sorted by number ",(TIM-T)*3600
G'Column=4; G'SortColFmt$="DMY"
T=TIM; G'Sort=4; GOSUB SHOW; PRINT (2)"sorted by date ",(TIM-T)*3600
IF ROWS<100000 THEN QUIT
T=TIM; FOR I=1 TO 100000; GRID WRITE 10,2,I,"Leeds"; NEXT; PRINT (2)"100000 GRID WRITE ",(TIM-T)*3600
QUIT

BY_ROWS:
LINE$="Article 123456,Bath,12,03/03/15,1.25,2,3,x;"
T=TIM; GRID LOAD 10,0,0,""
FOR I=1 TO ROWS; GRID LOAD 10,1,0,LINE$; NEXT
GOSUB SHOW; PRINT (2)"loaded row by row ",(TIM-T)*3600
QUIT

TYPED: OBTAIN (0)K$; GOTO TYPED

SHOW:
OBTAIN (0,SIZ=1,TIM=0,ERR=SHOWN)K$
SHOWN: RETURN
