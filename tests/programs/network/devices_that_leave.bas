! A scale connects for each value, and disconnects before the program has read the last one. SINGLE loses none of them.
! beside: python3 scale.py
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1;SINGLE"
WHILE N<300
READ RECORD (1,TIM=20,END=*CONTINUE)A$
IF A$<>"" AND NUM(A$)<>N+1 THEN PRINT "behind",N,"comes ",A$
IF A$<>"" THEN N=NUM(A$); WAIT .005
WEND
PRINT N                                                     ! =>  300
