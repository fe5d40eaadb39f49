! Two programs with different field separators change the same records: each key has each record once.
RANDOMIZE 7
KEYED "stock",[1:1:4],[2:1:4],[3:1:4:"U"],0,-100,OPT="0"
OPEN (1)"stock",(2)"stock"; SET_CHANNEL (2) SEP=";"
DIM RECORD$[19],UNIQUE$[19]
FOR NUMBER=1 TO 2000
  PROGRAM=1+RND(2),I=RND(20),NO$="r"+STR(I:"00"),A$=STR(RND(9)),B$=STR(RND(40)),S$=TBL(PROGRAM-1,$8A$,";")
  EXPECTED=0; DEF ERR=0
  IF RND(3)=0 THEN {
    IF RECORD$[I]="" THEN EXPECTED=11
    REMOVE (PROGRAM,KEY=NO$,ERR=*PROCEED)
    NEW$="",B$=""
  } ELSE {
    FOR J=0 TO 19; IF J<>I AND UNIQUE$[J]=B$ THEN EXPECTED=11
    NEXT J
    NEW$=NO$+S$+A$+S$+B$
    IF RND(3)=0 THEN WRITE RECORD (PROGRAM,ERR=*PROCEED)NEW$ ELSE WRITE (PROGRAM,ERR=*PROCEED)NO$,A$,B$
  }
  IF ERR<>EXPECTED THEN PRINT NUMBER," ",NO$,ERR," in place of",EXPECTED
  IF EXPECTED=0 THEN RECORD$[I]=REPLACE(NEW$,$8A$,";"),UNIQUE$[I]=B$
  IF NUMBER=1000 THEN FOR KEY_NUMBER=0 TO 2; KEYED LOAD (1,KNO=KEY_NUMBER); NEXT KEY_NUMBER
  FOR KEY_NUMBER=0 TO 2; GOSUB CHECK; NEXT KEY_NUMBER
NEXT NUMBER
PRINT "checked",NUMBER-1

! ADD KEY may take a record of the other program for a single field. The next change finds its entry all the same.
KEYED "late",[1:1:3],0,-100,OPT="0"; OPEN (3)"late"; SET_CHANNEL (3) SEP=";"
WRITE RECORD (3)"r31;3;13"; WRITE (3)"r32","3","14"; CLOSE (3)
ADD KEY "late",[2:1:4]; OPEN (3)"late"; SET_CHANNEL (3) SEP=";"; WRITE (3)"r31","5","26"; WRITE (3)"r32","4","27"
SELECT RECORD R$ FROM 3,KNO=1 BEGIN ""
PRINT R$
NEXT RECORD
END

CHECK:
SEEN$=DIM(20,"-"),LAST$=""
SELECT RECORD R$ FROM PROGRAM,KNO=KEY_NUMBER BEGIN ""
  R$=REPLACE(R$,$8A$,";"); J=NUM(MID(R$,2,2))
  IF MID(R$,-1)=";" THEN R$=MID(R$,1,LEN(R$)-1)
  IF R$<>RECORD$[J] OR SEEN$(J+1,1)="x" THEN PRINT NUMBER," key",KEY_NUMBER," has ",R$
  SEEN$(J+1,1)="x"
NEXT RECORD
FOR J=0 TO 19
  IF (SEEN$(J+1,1)="x")<>(RECORD$[J]<>"") THEN PRINT NUMBER," key",KEY_NUMBER," lacks ",RECORD$[J]
NEXT J
RETURN
! => Done - loaded key number 0 with 14 keys
! => Done - loaded key number 1 with 14 keys
! => Done - loaded key number 2 with 14 keys
! => checked 2000
! => r32;4;27;
! => r31;5;26;
