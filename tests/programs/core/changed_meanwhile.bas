! Functions, methods and programs may change variables that the statement around them uses.
SETERR *PROCEED

! The target of an assignment no longer exists when its value is ready.
DEF FNU$(A$)=UPPER(A$)
DEF FNSET(N,X)
IF N=0 THEN DIM Z ELSE DIM Z[N]
RETURN X
END_DEF
DEF FNSET$(N,X$)
IF N=0 THEN DIM Z$ ELSE DIM Z$[N]
RETURN X$
END_DEF
A$="hello world"; A$(7,5)=FNU$("x"); PRINT ERR,A$  ! =>  47x
DIM Z[9]; Z[7]=FNSET(2,1); PRINT ERR               ! =>  42
DIM Z[9]; Z[7]=Z[FNSET(2,1)]+5; PRINT ERR          ! =>  42
DIM Z[9]; Z[7]+=FNSET(0,1); PRINT ERR              ! =>  42
DIM Z[9]; Z[FNSET(2,7)]++; PRINT ERR               ! =>  42
DIM Z[9]; Z{FNSET(2,1):4}=1; PRINT ERR             ! =>  42
DIM Z[3]; REDIM Z[FNSET(0,5)]; PRINT ERR           ! =>  42
DIM Z$[9]; Z$[7]=FNSET$(2,"x"); PRINT ERR          ! =>  42
DIM Z$[9]; Z$[7]=Z$[7]+FNSET$(0,"x"); PRINT ERR    ! =>  42
DIM Z$[9]; TRANSLATE Z$[7],FNSET$(2,"x"),0; PRINT ERR ! =>  42
DIM Z$[5](FNSET(2,3)); PRINT LEN(Z$[5])            ! =>  3
DIM Z$[9]; Z$[3]="old"; PRINT Z$[3]+FNSET$(9,"new")+Z$[3] ! => oldnew

! The layout of a record calls a function, so the statement runs program code although the line contains no call.
T$="a text that is too long to stand within its variable"
DEF FNKEEPS$(T$)=T$
DIM L$:IOLIST A$,FNKEEPS$(DIM(400,"z"))
PRINT MID(T$+L$,1,20)                              ! => a text that is too l

! Variables that loops, LOCAL and arguments use keep their places.
DEF FNCLEAR
PERFORM "clears"
RETURN 1
END_DEF
GOSUB LOCALS; PRINT "ok"                           ! => ok
N=0; FOR I=1 TO 2; PERFORM "clears"; I=2; NEXT I; PRINT "I",I ! => I 3
PRINT FNSUM(1,2)                                   ! =>  2
DEF FNSUM(LOCAL A,LOCAL B)
C=FNCLEAR
B=B+2
RETURN B
END_DEF
GOTO DEPTH
LOCALS: LOCAL A$; A$="inner"; PERFORM "clears"
RETURN

! Endless recursion ends with an error, not with a crash.
DEPTH:
A$="EVAL_NUM(A$)"; PRINT EVAL_NUM(A$)
PRINT ERR                                          ! =>  30
DIM R$:IOLIST IOL=R$; PRINT R$
PRINT ERR                                          ! =>  30
DEF CLASS "Endless"
PROPERTY P=_OBJ'P+1
PROPERTY A
METHOD WIDE() WIDE
METHOD F(N)=_OBJ'F(N+1)
METHOD SHRINK() SHRINK
END_DEF
H=NEW("Endless"); PRINT H'F(1)
PRINT ERR                                          ! =>  30
PRINT H'P
PRINT ERR                                          ! =>  30

! Objects exist until the value of their member is ready.
X=H'WIDE(); PRINT H'A[H'SHRINK()]; PRINT ERR                   ! =>  42
X=H'WIDE(); PRINT H'A[FNDROP]                        ! =>  0
PRINT H'A[1]; PRINT ERR                            ! =>  95
END
WIDE: DIM A[3]; RETURN 1
SHRINK: DIM A[1]; RETURN 3
DEF FNDROP
DROP OBJECT H
RETURN 3
END_DEF
