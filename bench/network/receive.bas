! Receives data until the peer closes: -ARG PORT
OPEN (1,TIM=10,BSZ=32000)"[tcp]127.0.0.1;"+ARG(1)
MORE: READ RECORD (1,END=DONE)A$; N=N+LEN(A$); GOTO MORE
DONE: PRINT N
