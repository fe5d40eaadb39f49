! databases: sqlite mariadb
! A statement that fails and is retried by RETRY gets the same row of a table again.
DIM V[9]; SETERR AGAIN
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table t(id varchar(3) primary key, n decimal(3,0))"
OPEN (1)"[odb]test;t;KEY=id"; FOR I=1 TO 20; WRITE (1)STR(I:"000"),I; NEXT I; CLOSE (1)
FOR BAD=1 TO 20
OPEN (1)"[odb]test;t;KEY=id"; OPEN (2)"[odb]test;t"; N=0; M=0
BADNOW=BAD
WHILE 1; READ (1,END=*BREAK)I$,V[FNX(NUM(I$))]; N=N*2+V[0]; N=MOD(N,9973); WEND
BADNOW=BAD
SELECT I$,A FROM 2 WHERE FNX(A)=0
M=MOD(M*2+A,9973)
NEXT RECORD
IF BAD=1 THEN WANTED=N; PRINT WANTED ! =>  2800
IF N<>WANTED OR M<>WANTED THEN PRINT BAD,N,M
CLOSE (1); CLOSE (2)
NEXT BAD
! Functions that use the channel in the statement see the same position in the retry.
OPEN (1)"[odb]test;t;KEY=id"; L$=""; BADNOW=3
FOR I=1 TO 4; READ (1,KEY=KEY(1))I$,V[FNX(NUM(I$))]; L$=L$+STR(V[0])+" "; NEXT I
BADNOW=2
FOR I=1 TO 3; READ (1,KEY=KEP(1))I$,V[FNX(NUM(I$))]; L$=L$+STR(V[0])+" "; NEXT I
BADNOW=2
FOR I=1 TO 3; EXTRACT (1)I$,V[FNX(NUM(I$))]; READ (1)I$; L$=L$+I$+" "; NEXT I
PRINT L$ ! => 1 2 3 4 3 2 1 002 003 004 
! A locked record stays locked while its WRITE is retried. After the WRITE it is no longer the next one.
OPEN (2)"[odb]test;t;KEY=id"; EXTRACT (1,KEY="010")I$; BADNOW=5; WRITE (1)I$,FNX(5)+FNHELD(0); READ (1)I$
PRINT HELD,I$ ! =>  1011
EXTRACT (1,KEY="010")I$; BADNOW=5; READ (1,KEY=KEY(1))I$,V[FNX(5)]; READ (1)I$; PRINT I$ ! => 011
CLOSE (2)
! The rows of a query
WRITE RECORD (9)"select id,n from t order by id"; L$=""; BADNOW=2
FOR I=1 TO 4; READ (9)I$,V[FNX(NUM(I$))]; L$=L$+STR(V[0])+" "; NEXT I
PRINT L$ ! => 1 2 3 4 
END
AGAIN: BADNOW=0; TRIES=TRIES+1; IF TRIES>99 THEN PRINT ERR,ERROR_LINE; END ELSE RETRY
DEF FNX(LOCAL N)
IF N=BADNOW THEN X=1/0
RETURN 0
END_DEF
DEF FNHELD(X)
HELD=1; EXTRACT (2,KEY="010",RETRY=0,ERR=*NEXT)J$; HELD=0
RETURN 0
END_DEF
