! DEF FN: functions that a program defines.

! Without LOCAL, a parameter is an ordinary variable, which the call changes.
DEF FNA(X,Y)=X*10+Y
X=1
PRINT FNA(5,X) ! =>  51
PRINT X ! =>  5
SET_PARAM '!F'
X=1
PRINT FNA(5,X) ! =>  55
SET_PARAM -'!F'

! A call may come before the definition, and functions may be recursive.
PRINT FNFACT(10) ! =>  3628800
DEF FNFACT(LOCAL N)=TBL(N>1,1,N*FNFACT(N-1))
DEF FNR(N)=TBL(N>0,0,1+FNR(N-1))
PRINT FNR(99) ! =>  99
PRINT FNR(100,ERR=DEEP)
DEEP: PRINT ERR ! =>  25

! A function of several lines returns its value by RETURN.
DEF FNJOIN$(LOCAL A$,LOCAL N)
LOCAL R$
FOR LOCAL I=1 TO N
R$=R$+A$
NEXT I
RETURN R$
END_DEF
A$="keep"
N=7
PRINT FNJOIN$("ab",3)+FNJOIN$("c",2),A$,N ! => abababcckeep 7

! Arrays are passed by value.
DEF FNSUM(LOCAL V{ALL})
LOCAL S
FOR LOCAL I=1 TO 3
S=S+V[I]
V[I]=0
NEXT I
RETURN S
END_DEF
DIM B[3]
B[1]=1
B[2]=2
B[3]=3
PRINT FNSUM(B{ALL}),FNSUM(B{ALL}) ! =>  6 6

DEF FNWHOLE(I%{ALL})=I%[1]
B[1]=2.9
PRINT FNWHOLE(B{ALL}),B[1] ! =>  2 2.9

! Errors in a function are raised in the statement that calls it.
DEF FNBAD(N)
N=1/N
END_DEF
PRINT FNBAD(0,ERR=E1)
E1: PRINT ERR ! =>  40
PRINT FNBAD(1,ERR=E2)
E2: PRINT ERR ! =>  59
PRINT FNA(1,ERR=E3)
E3: PRINT ERR ! =>  25
PRINT FNNONE(1,ERR=E4)
E4: PRINT ERR ! =>  25
PRINT FNA("x",1,ERR=E5)
E5: PRINT ERR ! =>  26
PRINT MAX(FNBAD(0),1,ERR=E6)
E6: PRINT ERR,FNA(1,1) ! =>  40 11
! ERR= in the calling statement counts, not one in the line of the function.
DEF FNLAST$(N)=KEL(N)
KEYED "empty",6
OPEN (1)"empty"
WRITE (1,KEY=FNLAST$(1),ERR=E8)"a"
E8: PRINT ERR ! =>  2
SETERR E7
PRINT FNBAD(0)
E7: PRINT "outside",ERR ! => outside 40
SETERR E9
PRINT FNLAST$(1)
E9: PRINT "outside",ERR ! => outside 2
