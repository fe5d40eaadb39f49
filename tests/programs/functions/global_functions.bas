! Functions for all programs (FN%), and programs that run inside an expression.
SERIAL "lib"
OPEN LOCK (1)"lib"
PRINT (1)"DEF FN%HALF(N)=N/2"
PRINT (1)"DEF FN%TWICE(LOCAL N)"
PRINT (1)"K=K+1"
PRINT (1)"RETURN N*2"
PRINT (1)"END_DEF"
CLOSE (1)
CALL "lib"
PRINT FN%HALF(5) ! =>  2.5
N=9
PRINT FN%TWICE(4)+FN%TWICE(1),N,K ! =>  10 9 2

SERIAL "setup"
OPEN LOCK (1)"setup"
PRINT (1)"%SIZE=7"
CLOSE (1)
PRINT CALL_EVAL("setup",%SIZE*2) ! =>  14
PRINT CALL_EVAL("nowhere",1,ERR=E1)
E1: PRINT ERR ! =>  12
PRINT MID(CALL_LEVEL(0),1,5) ! => 00220
PRINT MID(LISTING(PROGRAM_LINE(10)),1,14),LISTING(COMPILE("10 a=1")) ! => 0010 ! Functio0010 A=1
