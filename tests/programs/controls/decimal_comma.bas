! terminals: window
! With a decimal comma (1.234,50), a number that a program writes to a control or reads from it keeps its value.
SET_PARAM 'DP'=44,'TH'=46
MULTI_LINE 31,@(10,12,12,1),FORMAT="#####0.00"; C=31
MULTI_LINE WRITE 31,12.5; MULTI_LINE READ 31,A$; X=C'Value; PRINT A$,X ! => 12,50 12.5
MULTI_LINE WRITE 31,"1.234,5"; PRINT C'Value$,C'Value ! => 1234,50 1234.5
MULTI_LINE WRITE 31,STR(.25); PRINT C'Value$ ! => 0,25
C'Value=1200; PRINT C'Value$ ! => 1200,00
MULTI_LINE WRITE 31,""; PRINT C'Value$,C'Value ! =>  0

GRID 10,@(0,0,70,10); G=10; G'Column=1; G'Row=0; G'CellFormat$="###,##0.00"
GRID LOAD 10,0,0,STR(.25)+";"+STR(1234.5)+";"
G'Row=1; PRINT G'Value$,G'Value ! => 0,25 0.25
G'Row=2; PRINT G'Value$,G'Value ! => 1234,50 1234.5
GRID WRITE 10,1,1,2.75; G'Row=1; PRINT G'Value$,G'Value ! => 2,75 2.75
G'Value=.5; GRID FIND 10,1,1,A$; PRINT A$ ! => 0,50

! Charts read numbers as NUM( does.
SET_PARAM '!D'
CHART 20,@(0,12,20,6),SEP=";"; CHART LOAD 20,"A="+STR(2.75)+"|"; CHART FIND 20,1,1,X; PRINT X ! =>  2,75
