! A function changes the string to which its result is appended. The statement uses the old string, and both ways to
! write it have the same result.
LONG$=DIM(1500,"a")
SERIAL "line"; OPEN LOCK (1)"line"; PRINT (1)"read"; CLOSE (1); OPEN (1)"line"
DEF FNDO$(LOCAL WAY)
SWITCH WAY
CASE 0; T$="assigned"; BREAK
CASE 1; PERFORM "clears"; BREAK
CASE 2; DIM T$(5,"d"); BREAK
CASE 3; T$=MID(T$,1,3); BREAK
CASE 4; READ (1,IND=0)T$; BREAK
CASE 5; CALL "takes",T$; BREAK
CASE 6; T$=T$+FNDO$(0); BREAK
CASE 7; IF LEN(T$)>9 THEN T$(2,3)="xyz"
BREAK
CASE 8; T$+="more"; BREAK
CASE 9; DIM T$:"NO:C(4)"; BREAK
CASE 10; PERFORM "lent"; BREAK
CASE 11; T$=FNLOCAL$(T$); BREAK
CASE 12; T$=T$+FNLOCAL$("b"); T$=T$+"c"; BREAK
CASE 13; READ_DATA FROM "split,text" TO T$:[STR(",")]; BREAK
CASE 14; IF FAILS THEN FAILS=0; T$="failed"; T$=T$+STR(1/0)
BREAK
CASE 15; T$=T$+FNDO$(14); BREAK
CASE 16; INNER$=FNINNER$; BREAK
END_SWITCH
RETURN "<"+STR(WAY)+">"
END_DEF
DEF FNLOCAL$(LOCAL T$)
T$=T$+DIM(1200,"l"); T$=T$+FNDO$(0)
RETURN T$
END_DEF
DEF FNINNER$
LOCAL T$; T$=LONG$; T$=T$+FNCLEARED$; T$="changed"
RETURN "inner"
END_DEF
DEF FNCLEARED$
LOCAL T$; PERFORM "clears_others"
RETURN "cleared"
END_DEF
DEF FNLINE$(N)=STR(N:"000000")+" line"
SETERR AGAIN
FOR WAY=0 TO 16
T$=LONG$; FAILS=1; T$=T$+FNDO$(WAY); FAST$=T$; DIM T$(1)
T$=LONG$; FAILS=1; T$=""+T$+FNDO$(WAY); IF T$<>FAST$ THEN PRINT WAY,LEN(FAST$),LEN(T$)
DIM T$(1)
T$=LONG$; FAILS=1; T$=T$+FNDO$(WAY)+MID(T$,1,2)+FNDO$(3); FAST$=T$; DIM T$(1)
T$=LONG$; FAILS=1; T$=""+T$+FNDO$(WAY)+MID(T$,1,2)+FNDO$(3); IF T$<>FAST$ THEN PRINT WAY,LEN(FAST$),LEN(T$)
DIM T$(1)
NEXT WAY
PRINT "the same",FAILED              ! => the same 8

! ENTER may stand in such a function.
CALL "enters","argument"             ! =>  1501

! Appending always takes the same time, however long the string is.
T$=""; FOR I=1 TO 100000; T$=T$+FNLINE$(I); NEXT I
PRINT LEN(T$)                        ! =>  1100000
END
AGAIN: FAILED++; IF FAILED>20 THEN PRINT ERR,ERROR_LINE; END
RETRY
