! Whole files: exclusive use, PURGE, adding and removing keys, records by position, transactions.
FOR F=0 TO 1
N$="F"+STR(F)
KEYED N$,4,["ONE":1:1:3],["TWO":2:1:3],0,50,OPT=STR(F)
OPEN (1)N$; OPEN (2)N$
FOR I=1 TO 4; WRITE (1,KEY=CHR(64+I))STR(5-I),CHR(64+I); NEXT I
PURGE (1,ERR=SHARED)
SHARED: L$="purge "+STR(ERR)
LOCK (1,RETRY=0,ERR=OPEN2)
OPEN2: L$=L$+", lock "+STR(ERR)
DROP KEY N$,1,ERR=INUSE
INUSE: L$=L$+", drop "+STR(ERR)
CLOSE (1); CLOSE (2)
DROP KEY N$,0,ERR=FIRST
FIRST: L$=L$+" "+STR(ERR)
DROP KEY N$,"ONE"
OPEN (1)N$; READ (1,KNO="TWO")R$,S$; L$=L$+", two "+S$; CLOSE (1)
ADD KEY N$,["BACK":1:1:1:"D"]
RENAME KEY N$,1 TO "LETTER"
OPEN LOCK (1)N$
READ (1,KNO="BACK")R$,S$; L$=L$+", back "+S$
READ (1,KEY="C",KNO="LETTER")R$,S$; L$=L$+", letter "+S$
FREE=1; WHILE 1; DICTIONARY READ (1,IND=FREE,DOM=*BREAK)R$; FREE=FREE+1; WEND
DICTIONARY WRITE (1,IND=FREE)"note",12
PURGE (1)
WRITE (1,KEY="Z")"9","Z"
READ (1,KNO="BACK",KEY="9")R$,S$; L$=L$+", purged "+S$
DICTIONARY READ (1,IND=FREE)R$,S$; L$=L$+" "+R$+S$
UNLOCK (1)
IF F=0 THEN GOTO LAST
TRANSACTION BEGIN
WRITE (1,KEY="Y")"8","Y"
TRANSACTION RESTORE
L$=L$+", rolled back "+KEF(1,KNO=0)
TRANSACTION BEGIN
WRITE (1,KEY="X")"7","X"
CLOSE (1,ERR=OPEN3)
OPEN3: L$=L$+", close "+STR(ERR)
TRANSACTION SAVE
L$=L$+", saved "+KEF(1,KNO=0)
LAST: DICTIONARY WRITE (1,IND=1+(FREE=1))"KEY001","GIVEN"
CLOSE (1); OPEN (1)N$; PRINT L$+", named "+FIN(1,"KEY_NAMES")
CLOSE (1)
NEXT F
! => purge 82, lock 0, drop 0 80, two A, back A, letter C, purged Z note12, named #0,GIVEN,BACK,
! => purge 82, lock 0, drop 0 80, two A, back A, letter C, purged Z note12, rolled back Z, close 14, saved X, named #0,GIVEN,BACK,
