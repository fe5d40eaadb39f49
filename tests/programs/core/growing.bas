! Strings and arrays that grow in place.
A$="ab"; A$=A$+A$+"-"+A$(2); PRINT A$   ! => abab-b
DEF FNEMPTY$(LOCAL X$)
A$="gone"
RETURN X$+"!"
END_DEF
A$="kept"; A$=A$+FNEMPTY$("x"); PRINT A$  ! => keptx!
DIM P$[3]; I=1
P$[I]=P$[I]+"y"+P$[I]; P$[I]=P$[I]+"z"+P$[I]; PRINT P$[1]  ! => yzy
P$[I++]=P$[I++]+"+"; PRINT P$[1],I      ! => yzy+ 3
P$[2]=P$[1]+"one"+P$[2]; PRINT P$[2],P$[1]  ! => yzy+oneyzy+
P$[1](1,1)=P$[1]+"two"; PRINT P$[1]     ! => yzy+

! REDIM: elements that exist before and after it keep their values.
DIM N[2],T$[1:2,2]; N[2]=5; T$[2,2]="t"
REDIM N[4]; PRINT N[2],N[4]             ! =>  5 0
REDIM N[1]; REDIM N[4]; PRINT N[2]      ! =>  0
REDIM T$[1:3,2]; PRINT T$[2,2],"|",T$[3,2],"|"  ! => t||
REDIM T$[1:3,3]; PRINT T$[2,2],"|",T$[2,3],"|"  ! => t||
REDIM T$[2:3,3]; PRINT T$[2,2]          ! => t
N[1]=2; REDIM N[N[1]++]; PRINT N[1]     ! =>  2

! Appending always takes the same time, however long the string is.
DIM S[0]; A$=""
FOR I=1 TO 100000
REDIM S[I]; S[I]=S[I-1]+1
A$=A$+"123456789"+","
NEXT I
PRINT S[100000],LEN(A$)                 ! =>  100000 1000000

! Properties of objects, too. A value that a method changes meanwhile is overwritten as usual.
DEF CLASS "Grows"
PROPERTY T$
PROPERTY U$ SET UPPER
METHOD CHANGE$() CHANGE
END_DEF
O=NEW("Grows")
O'T$="a"; O'T$=O'T$+"b"+O'T$; O'T$=O'T$+STR(5)+","; PRINT O'T$  ! => aba5,
O'T$=O'T$+O'CHANGE$(); PRINT O'T$       ! => aba5,x
O'U$="q"; O'U$=O'U$+"r"; PRINT O'U$     ! => QR
FOR I=1 TO 100000
O'T$=O'T$+"123456789"+","
NEXT I
PRINT LEN(O'T$)                         ! =>  1000006
END
CHANGE: T$="gone"; RETURN "x"
UPPER: ENTER X$; U$=UPPER(X$); RETURN
