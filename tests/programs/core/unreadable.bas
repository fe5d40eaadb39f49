! unreadable lines
! If the search for an ELSE, a CASE or the end of a block meets a line that doesn't compile, it raises that line's error.
K$="B",N=0; SETERR TOLD
T0: IF K$="A" THEN {
  PRINT "A"
} ELSEIF K$="B" THEN {
  PRINT "B"
} ELSE {
  PRINT "another"
}
T1: IF K$="A" THEN {
  PRINT "no end }
} ELSE {
  PRINT "another"
}
T2: SWITCH K$
CASE "A"
  BREAK
CASE "B":
  PRINT "B"
END_SWITCH
T3: SWITCH K$
CASE "A"
  PRINT "A"; BREAK
CAS "B"
  PRINT "B"
  BREAK
DEFAULT
  PRINT "another"
END_SWITCH
T4: SWITCH K$
  CAES "B"
  PRINT "B"; BREAK
CASE "C"
END_SWITCH
T5: WHILE K$="A"
  PRINT "A"
WENDD
PRINT "behind"
WHILE K$="A"
WEND
T6: FOR I=1 TO 2
  BREAK
NEXTT I
PRINT "behind"
FOR I=1 TO 2
NEXT I
! => told 0 in T0
! => told 1 in T1
! => told 2 in T2
! => told 3 in T3
! => told 4 in T4
! => told 5 in T5
! => told 6 in T6
! Lines in deeper blocks that don't run may be invalid, and so may a clause after the one that matches.
T7: IF K$="A" THEN {
  IF K$=)( THEN {
    PRINT "older
  } ELSEIF K$="C" THEN {
    WENDD
  }   ! {
  IF K$ != 5 5 THEN { PRINT "{" }
  NEXTNO==5
  A{1:2}=)
}
WHILE K$="A"
  WHILE N<5 5
    N++
  WEND
  PRINT "a false WHILE has run"; END
WEND
SWITCH K$
CASE "A"
  IF N=0 THEN {
    RETURN
  } ELSEIF N=1 THEN {
  }
  BREAK
LABEL: PRINT 5 5
CASE "B"
  PRINT "fits"; BREAK
CASE "C":
END_SWITCH
! => fits
END
TOLD: PRINT "told",N," in T",STR(N); SETERR TOLD
N++; ON N GOTO T0,T1,T2,T3,T4,T5,T6,T7
