! Loops by a first key that is descending or signed find all records, in every file format, also with padded keys.
FOR F=1 TO 5
READ_DATA F$,SIZE,PAD
SET_PARAM 'PZ'=PAD
L$=""

! Dates, newest first. An existing key is found; otherwise the position is that of the first key that begins like it.
N$="D"+STR(F); IF F$="M" THEN N$="*memory*;[1:1:8:""D""]" ELSE KEYED N$,[1:1:8:"D"],0,SIZE,OPT=F$
OPEN (1)N$
FOR I=1 TO 4; WRITE (1)"2026120"+STR(I); NEXT I
SELECT A$ FROM 1 BEGIN ""; L$=L$+A$(8,1); NEXT RECORD
SELECT A$ FROM 1 BEGIN "2026"; L$=L$+"."+A$(8,1); NEXT RECORD
SELECT A$ FROM 1 BEGIN "20261203" END "20261202"; L$=L$+"-"+A$(8,1); NEXT RECORD
READ (1,KEY="",DOM=*PROCEED)A$; L$=L$+" "+KEY(1); READ (1)A$; L$=L$+"="+A$
WRITE (1)""; READ (1,KEY="",DOM=NONE)A$; L$=L$+" "+A$+"|"
SELECT A$ FROM 1 BEGIN ""; L$=L$+STR(LEN(A$)); NEXT RECORD
NONE: CLOSE (1)

! A customer's orders, newest first. One has no date, and comes last.
N$="C"+STR(F); K$="[1:1:5]+[2:1:8:""D""]"; IF F$="M" THEN N$="*memory*;"+K$ ELSE KEYED N$,K$,0,SIZE,OPT=F$
OPEN (1)N$
FOR I=1 TO 3; FOR J=1 TO 3
WRITE (1)"C000"+STR(I),"2026120"+STR(J),I*10+J
NEXT J; NEXT I
WRITE (1)"C0002","",20
SELECT A$,B$,N FROM 1 BEGIN "C0002" END "C0002"; L$=L$+STR(N:" 00"); NEXT RECORD
SELECT A$,B$,N FROM 1 BEGIN "C0002":"20261202" END "C0002":"20261201"; L$=L$+STR(N:"-00"); NEXT RECORD
CLOSE (1)

! Positive and negative numbers, lowest byte first, in the first key and in another one
N$="N"+STR(F); K$="[1:1:2:""S-""],[1:1:2:""S-""]"; IF F$="M" THEN N$="*memory*;"+K$ ELSE KEYED N$,K$,0,SIZE,OPT=F$
OPEN (1)N$
FOR I=-20 TO 20 STEP 10; B$=BIN(I,2); WRITE (1)B$(2,1)+B$(1,1),I; NEXT I
SELECT *,N FROM 1 BEGIN ""; L$=L$+STR(N:" -#0"); NEXT RECORD
SELECT *,N FROM 1 BEGIN $05$; L$=L$+STR(N:" >#0"); NEXT RECORD
SELECT *,N FROM 1,KNO=1 BEGIN ""; L$=L$+STR(N:" -#0"); NEXT RECORD
CLOSE (1)
PRINT F$,PAD,L$
NEXT F
! => 0 04321.4.3.2.1-3-2 20261204=20261204 |88880 23 22 21 20 22 21 -20 -10   0  10  20 >10 >20 -20 -10   0  10  20
! => 0 04321.4.3.2.1-3-2 20261204=20261204 |88880 23 22 21 20 22 21 -20 -10   0  10  20 >10 >20 -20 -10   0  10  20
! => 1 04321.4.3.2.1-3-2 20261204=20261204 |88880 23 22 21 20 22 21 -20 -10   0  10  20 >10 >20 -20 -10   0  10  20
! => 2 14321.4.3.2.1-3-2 20261204=20261204 |88880 23 22 21 20 22 21 -20 -10   0  10  20 >10 >20 -20 -10   0  10  20
! => M 04321.4.3.2.1-3-2 20261204=20261204 |88880 23 22 21 20 22 21 -20 -10   0  10  20 >10 >20 -20 -10   0  10  20
END
DATA "0",20,0,"0",-20,0,"1",20,0,"2",20,1,"M",0,0
