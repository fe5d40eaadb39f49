! Fairness: a client that sends 300 requests at once delays one at another address only by a few, and all are answered.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); P$=A$(11,POS(";"=A$(11))-1)
SHELL WAIT "python3 flood.py "+P$
WHILE N<300
READ RECORD (1,TIM=20,END=*CONTINUE)A$
IF A$="x" THEN N=N+1
IF A$="customer" THEN C=N; PRINT C<5,KEY(1)                 ! =>  1127.0.0.2
WEND
PRINT N                                                     ! =>  300
