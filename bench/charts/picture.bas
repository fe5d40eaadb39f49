! Reads 100,000 values in one piece, shows them as a line and keeps the picture.
OPEN (1,RECORD_SIZE=1)"values"; READ RECORD (1,SIZ=2000000)VALUES$; CLOSE (1)
TERMINAL_SIZE 120,50
P$=POINTER_STATUS
CHART 50,@(0,0,800/ASC(P$(10,1)),600/ASC(P$(11,1))),FORMAT="2DLINE"
CHART LOAD 50,VALUES$
SAVE CONTROL 50,"picture.png"
