! A statement that fails and is retried does nothing twice and omits nothing. Each ? is an operand that fails once; the
! result must be the same as without an error. If the program continues after the failed statement instead, the next one
! runs completely.
DIM V[0],U[1:5]; CALL "tax"
FOR CASE=1 TO 99
READ_DATA TEXT$; IF TEXT$="" THEN BREAK
FOR AT=0 TO LEN(TEXT$)
IF AT AND MID(TEXT$+" ",MAX(AT,1),1)<>"?" THEN CONTINUE
FOR WAY=1 TO 4
LINE$=""; FOR I=1 TO LEN(TEXT$)
C$=MID(TEXT$,I,1); IF C$="?" THEN IF I=AT THEN C$=TBL(WAY>1,"V[%BAD]","(0/(1-%BAD))") ELSE C$="0"
LINE$=LINE$+C$; NEXT I
HANDLER$=TBL(WAY>2,"AGAIN","*PROCEED")
NEXT$=TBL(WAY-1,"","","U[ALL]=U[ALL]+1","ASSIGN ""U"",1=1,""U"",2=1,""U"",3=1,""U"",4=1,""U"",5=1")
GOSUB RUN_IT; IF AT=0 THEN WANTED$=STATE$; BREAK
RUNS++
IF WAY<3 AND STATE$<>WANTED$ THEN PRINT LINE$,": ",STATE$," not ",WANTED$
IF WAY>2 AND U[1]*U[2]*U[3]*U[4]*U[5]<>1 THEN PRINT LINE$,"; ",NEXT$,": ",U{ALL}
NEXT WAY
NEXT AT
NEXT CASE
PRINT CASE-1,RUNS ! =>  23 152

! An error handler dimensions an array again: it begins with new elements, without increments from before the error.
SETERR ANEW; DIM Q[3]; %BAD=1; ASSIGN "X"=Q[2]++,"Y"=1/(1-%BAD); PRINT Q[2],Y ! =>  0 1

! Output that is already on the screen isn't printed again, unless something else was printed after it.
SETERR PRINTS
%BAD=1; PRINT "Total ",5+V[%BAD]," Euro" ! => Total  5 Euro
%BAD=1; PRINT "a",'LF',"b",T{1:2},7+V[%BAD]:"#0",@(12),"c" ! => a
! => b 1 2 7     c
SAYS=1; %BAD=1; PRINT "Total ",5+V[%BAD] ! => Total mended
! => Total  5
SERIAL "list"; OPEN LOCK (1)"list"; %BAD=1; SAYS=0; PRINT (1)"Total",; PRINT (1)" ",5+V[%BAD],'LF',6
CLOSE (1); OPEN (1)"list"; READ (1)A$; READ (1)B$; PRINT A$,B$ ! => Total  5 6
CLOSE (1); OPEN LOCK (1)"list"; PURGE (1); N=1; %BAD=1; PRINT (1)"Baker;",N++,5/(1-%BAD),N++
CLOSE (1); OPEN (1)"list"; READ (1)A$; PRINT A$,N ! => Baker; 1 5 1 3
%BAD=1; EXECUTE "PRINT 7,V[%BAD],8" ! =>  7 0 8

! A completed part of the statement keeps its records, also if the statement fails once more.
KEYED "numbers",1,0,-20; OPEN (2)"numbers"
FOR I=1 TO 9; WRITE (2,KEY=STR(I))I; NEXT I
READ (2,KEY="1")I
%BAD=2; PRINT FNNEXT,"a",V[%BAD=2],FNNEXT,"b",V[%BAD=1],FNNEXT ! =>  2a 0 3b 0 4
%BAD=1; T{1:3}=FNNEXT+V[%BAD*(T[1]=5)]; PRINT T[1],T[2],T[3] ! =>  5 6 7
! Each element gets a number of its own, also after an error.
NEW=100; %BAD=1; T{1:3}=NEW+++V[%BAD*(NEW=101)]; PRINT T[1],T[2],T[3],NEW ! =>  100 101 102 103
SAYS=1; READ (2,KEY="1")I; %BAD=1; PRINT FNNEXT,V[%BAD],FNNEXT ! =>  2mended
! =>  2 0 3

! An event between two statements belongs to neither of them.
SETERR TICKED; DEF OBJECT E,"*system"; ON EVENT FROM E PROCESS %TAX; ENABLE EVENT TIME_OF_DAY=.01; %OK=1
WHILE %TICKS<40; N++; FOR I=1 TO MOD(N,7); NEXT I; RESTORE ITEMS
READ_DATA A; X=FNITEM+1/%OK; IF X<>13 THEN WRONG++
WEND; PRINT WRONG ! =>  0
END
TICKED: %OK=1; RETRY
DEF FNITEM
LOCAL N; READ_DATA N; RETURN N
END_DEF
DEF FNNEXT
LOCAL N; READ (2)N; RETURN N
END_DEF
ANEW: %BAD=0; DIM Q[3]; RETRY
PRINTS: %BAD--; IF SAYS THEN PRINT "mended"
RETRY

RUN_IT: NAME$="case"+STR(CASE)+"_"+STR(AT)+"_"+STR(WAY)
SERIAL NAME$; OPEN LOCK (1)NAME$
WRITE (1)"SETERR "+HANDLER$
WRITE (1)LINE$
IF NEXT$<>"" THEN WRITE (1)NEXT$
WRITE (1)"END"
WRITE (1)"AGAIN: %BAD=0; TRIES++; IF TRIES>2 THEN PRINT ERR,ERROR_LINE; END"
WRITE (1)"RETRY"
WRITE (1)"DATA 11,12,13,14,15,16,17,18"
WRITE (1)"DEF FNTAKEN(N)"
WRITE (1)"READ_DATA N; RETURN N"
WRITE (1)"END_DEF"
CLOSE (1)
OPEN (2)"*memory*"; A=1; X=2; Y=0; A$="ab"; B$="cd"; DIM S[3],T[1:6],N$[2]
FOR I=1 TO 6; T[I]=I; NEXT I
FOR I=1 TO 5; U[I]=0; NEXT I
FOR I=1 TO 3; NAME2$="e"+STR(I); SERIAL NAME2$,ERR=*NEXT
NEXT I
%BAD=1; TRIES=0; PERFORM NAME$
CLOSE (2); STATE$=STR(A)+" "+STR(X)+" "+STR(Y)+" "+A$+" "+B$+" "+N$[0]+" "+N$[1]+" ;"
FOR I=0 TO 3; STATE$=STATE$+STR(S[I])+" "; NEXT I
FOR I=1 TO 6; STATE$=STATE$+STR(T[I])+" "; NEXT I
STATE$=STATE$+HEX(OPEN_CHANNELS)
FOR I=1 TO 3; NAME2$="e"+STR(I); OPEN (30,ERR=GONE)NAME2$; CLOSE (30); STATE$=STATE$+" "+NAME2$
GONE: NEXT I
CLOSE
RETURN
DATA "A+=1,X+=?+1,Y+=?+2"
DATA "S[?+1]+=5,X+=?,S[2]+=?+1"
DATA "A$+=""x"",B$+=STR(?),A$+=""z"""
DATA "A$*=2,B$*=?+2"
DATA "IF 1 THEN S[1]+=1,S[2]+=?"
DATA "T{ALL}=T{ALL}+?+1"
DATA "T{1:3}+=1/(T{1:3}+?),A+=?"
DATA "T{2:5}=T{1:4}+?"
DATA "ASSIGN ""A""=A+1,""X""=?+8,""S"",1=?+1"
DATA "ASSIGN ""A""=X++,""Y""=X+?,""S"",1=X+++?"
DATA "T{1:3}=X+++?; S[1]=X"
DATA "EXECUTE ""PRINT (2)X++,?,X++; A=X"""
DATA "ASSIGN ""A""=FNTAKEN(0),""X""=FNTAKEN(?),""Y""=FNTAKEN(?)+?"
DATA "READ_DATA A,S[?],X,S[?+1]; READ_DATA Y"
DATA "READ_DATA A,S[?]; X=FNTAKEN(?)+?; READ_DATA Y"
DATA "READ_DATA A; X=%TAX'Twice(FNTAKEN(0))+?; READ_DATA Y"
DATA "READ_DATA A; X=%TAX'Rate()+FNTAKEN(0)+?; READ_DATA Y"
DATA "EXECUTE ""A+=10;X+=?;S[1]+=1,S[2]+=?"""
DATA "EXECUTE ""A+=10; EXECUTE """"X+=?; Y+=?"""""""
DATA "OPEN (4)""e1"",(5+?)""e2"",(6)MID(""e3"",?+1)"
DATA "OPEN (4)""e1"",(5)""e2"",(6)""e3""; CLOSE (4),(?+5),(?+6)"
DATA "ERASE ""e1"",MID(""e2"",?+1),""e3"""
DATA "FOR I=1 TO 3; S[I]+=1,A+=?+I; NEXT I"
DATA ""
ITEMS: DATA 11,12,13,14
