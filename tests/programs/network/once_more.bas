! A statement that fails and is retried finds its connections in the same state as the first time.
! Three clients send numbered records, which functions read. Each record counts once, in order and for the right client,
! whatever else was read before the retry.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); PORT$=A$(11); URL$="[tcp]127.0.0.1;"+PORT$(1,POS(";"=PORT$)-1)
DIM OF[1:3],SENT[1:3],SEEN[1:3],V[0],Q[0]; OPEN (9)"*memory*"; SERIAL "out"
FOR I=1 TO 3; OPEN (1+I)URL$; READ RECORD (1)A$; OF[I]=IND(1); NEXT I
SETERR AGAIN
FOR ROUND=1 TO 500
FOR J=1 TO 8; I=1+RND(3); SENT[I]=MOD(SENT[I]+1,10); WRITE RECORD (1+I)STR(I)+STR(SENT[I]); NEXT J
BAD=RND(3); LEFT=8; MORE$=""; HOW=RND(9)
SWITCH HOW
CASE 0; R$=FNONE$+STR(V[BAD]); BREAK
CASE 1; R$=FNTWO$+FNONE$+STR(V[BAD]); BREAK
CASE 2; R$=FNONE$+READ_RECORD(1,SIZ=2)+READ_RECORD(1,SIZ=2)+FNTWO$+STR(V[BAD]); BREAK
CASE 3; R$=FNFAILS$+"0"; BREAK
CASE 4; WRITE (9,KEY="X")FNONE$,FNTWO$,V[BAD]; READ (9,KEY="X")R$,X$; R$=R$+X$+"0"; BREAK
CASE 5; R$=FNDEEP$+READ_RECORD(1,SIZ=2)+STR(V[BAD]); BREAK
CASE 6; OPEN PURGE (8)"out"; PRINT (8)FNONE$,V[BAD]:"0",FNTWO$,V[BAD]:"0",FNONE$; CLOSE (8)
OPEN (8)"out"; READ RECORD (8)R$; CLOSE (8); R$=R$(1,2)+R$(4,4)+R$(9,2)+"0"; BREAK
CASE 7; READ (1,SIZ=2)Q[V[BAD]]; R$=STR(Q[0])+"0"; BREAK
CASE 8; R$=FNBRANCHES$+FNONE$+STR(V[BAD]); BREAK
END_SWITCH
R$=R$(1,LEN(R$)-1); I=NUM(R$(LEN(R$)-1,1)); IF OF[I]<>IND(1) THEN PRINT "not his",HOW
R$=R$+MORE$; WHILE R$>""; GOSUB COUNTS; WEND
WHILE LEFT; READ RECORD (1,SIZ=2,TIM=9)R$; GOSUB COUNTS; WEND
NEXT ROUND

! New and closed connections count, too, and a statement that has read nothing repeats nothing.
SETERR ONCE; OPEN (5)URL$; BAD=1; A$=FNHEARS$+STR(V[BAD]); NEW=IND(1); CLOSE (5); WAIT .05
BAD=1; B$=FNHEARS$+STR(V[BAD]); PRINT A$,",",B$,IND(1)=NEW  ! => came0,gone0 1
BAD=2; A$=FNHEARS$+STR(V[BAD]); PRINT A$                    ! => late0
! The answer goes to the right client, although the program has read from another one meanwhile.
WRITE RECORD (2)"ask"; A$=FNHEARS$; BAD=3; PRINT (1)"answer",V[BAD]:"0",; READ RECORD (2,TIM=9)A$; PRINT A$ ! => answer0
! A client that is asked again answers again. A program that continues after the error gets the next record.
BAD=1; A$=FNASKS$+FNHEARS$+STR(V[BAD]); READ RECORD (1,TIM=0,ERR=*NEXT)A$
PRINT A$,ASKED                                              ! => answer20 2
! The end of a connection is reported once to each statement, and INPUT asks again; not so for a function around it.
OPEN (5)URL$; READ RECORD (1)A$; CLOSE (5); WAIT .05; WRITE RECORD (2)"next"
READ RECORD (1,END=*RETRY)A$; PRINT A$                      ! => next
WRITE RECORD (2)"many"; BAD=4; INPUT (1)N; PRINT N          ! =>  5
WRITE RECORD (2)"6"; BAD=1; N=FNCOUNT+V[BAD]; PRINT N       ! =>  6
SETERR *PROCEED; WRITE RECORD (2)"one"; A$=FNHEARS$+STR(V[1]); WRITE RECORD (2)"two"; PRINT FNHEARS$ ! => two
END
COUNTS: I=NUM(R$(1,1)); SEEN[I]=MOD(SEEN[I]+1,10); LEFT--
IF NUM(R$(2,1))<>SEEN[I] THEN PRINT "wrong ",R$,SEEN[I],HOW; END
R$=R$(3); RETURN
AGAIN: IF BAD=2 AND HOW<6 THEN READ RECORD (1,SIZ=2)A$; MORE$=MORE$+A$
IF BAD=0 THEN PRINT "error",ERR,HOW; END
BAD=0; RETRY
ONCE: IF BAD=2 THEN WRITE RECORD (2)"late"
IF BAD=3 THEN WRITE RECORD (3)"meanwhile"; READ RECORD (1)A$
IF BAD=4 THEN WRITE RECORD (2)"5"
IF BAD=0 THEN PRINT "error",ERR; END
BAD=0; RETRY
DEF FNONE$
LOCAL X$; READ RECORD (1,SIZ=2)X$
RETURN X$
END_DEF
DEF FNTWO$
LOCAL X$,Y$; READ RECORD (1,SIZ=2)X$; READ RECORD (1,SIZ=2)Y$
RETURN X$+Y$
END_DEF
DEF FNDEEP$
LOCAL X$,Y$; X$=FNTWO$; READ RECORD (1,SIZ=2)Y$
RETURN X$+Y$+FNONE$
END_DEF
DEF FNFAILS$
LOCAL X$,Y$; READ RECORD (1,SIZ=2)X$; Y$=X$+FNONE$+STR(V[BAD])
RETURN Y$(1,4)
END_DEF
DEF FNBRANCHES$
LOCAL X$; READ (1,SIZ=2,ERR=OTHER)X$,V[1]
OTHER: RETURN X$+FNONE$
END_DEF
DEF FNHEARS$
LOCAL X$; READ RECORD (1,TIM=.2,END=GONE,ERR=NOTHING)X$
RETURN TBL(X$="",X$,"came")
GONE: RETURN "gone"
NOTHING: RETURN "nothing"
END_DEF
DEF FNCOUNT
LOCAL X; INPUT (1,TIM=9)X
RETURN X
END_DEF
DEF FNASKS$
ASKED++; WRITE RECORD (1)"how much?"; WRITE RECORD (2)"answer"+STR(ASKED)
RETURN ""
END_DEF
