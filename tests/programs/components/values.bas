! *VARIANT, *VARARRAY and the like: components that need no other program.
PRECISION 4; SETERR *PROCEED
! The first components that were used have small numbers, and all have handles.
DEF OBJECT V,"*VARIANT"
DEF OBJECT A,"*varArray"
PRINT V,A,V'VltID,A'VltID ! =>  32001 32002 10000000 10000001
PRINT V'Type$,V'Val,V'Len ! => I 0 4
DROP OBJECT V
DROP OBJECT A
DEF OBJECT V,"*VARIANT"
DEF OBJECT A,"*VARARRAY"
PRINT V,A,V'VltID,A'VltID ! =>  32001 32002 10000001 10000000
! A value has an exact type, which changes if another type is added.
V'Val=3; V'Add(2.5)
PRINT V'Val,V'Type$ ! =>  5.5R
V'Val=5; V'Type$="s"
PRINT V'Len,V'LenB ! =>  1 2
V'Add("x")
PRINT V'Val$," ",HEX(V'ValB$) ! => 5x 35007800
V'Add()
PRINT ERR ! =>  88
V'Val=46380.5; V'Type$="D"
PRINT V'Val,V'Val$ ! =>  46380.52026-12-24 12:00:00
V'Type$="S"; V'Type$="D"
PRINT V'Val ! =>  46380.5
V'Type$="B"; PRINT V'Val,V'Type$ ! => -1B
V'Type$="L"; V'Val=0.1; V'Add(0.2); PRINT V'Val ! =>  0.3
V'Val$="many"; V'Type$="I"
PRINT ERR," ",MSG(-1) ! =>  88 The value is of a wrong type (err/ret=0/0)
PRINT V'VltError,V'VltError$ ! => -2147352571The value is of a wrong type
! Strings that are longer than a program can read at once come in parts.
V'Val$=DIM(40000,"x")
PRINT LEN(V'Val$),V'VltExtData,LEN(V'VltExtData$),V'VltExtData,LEN(V'VltExtData$) ! =>  32000 8000 8000 0 0
! Arrays
A'CreateEx("i",5); A'SetData(2,7)
PRINT A'GetData(2),A'ArrayType$,A'UBound(1) ! =>  7I 4
N=A'GetData("2")
PRINT ERR ! =>  88
F=A'VltForEach; PRINT F'VltName$ ! => *VARARRAY (VltForEach)
PRINT F'Next,F'Next,F'Next,F'Data,F'Next,F'Next,F'Next,F'Data ! => -1-1-1 7-1-1 0 0
A'Create(3,4); A'SetData(2,3,"last"); A'SetData(0,0,1.5)
PRINT A'Dimensions,A'UBound(1),A'UBound(2),A'GetData$(2,3),A'Type$(0,0),A'Type$(0,1) ! =>  2 2 3lastRE
N=A'GetData(3,0); PRINT ERR ! =>  88
A'CreateByteArray("AB"); A'SetData(1,"C")
PRINT A'GetData(0),A'GetData$(1),A'ArrayType$ ! =>  65CC
A'SetData(0,"AB"); PRINT ERR ! =>  88
A'Create(100000,100000); PRINT ERR ! =>  88
! Values contain arrays, as a copy or as a reference.
A'CreateVector(1,"two")
V'Val.PUT(*A); C=V'Val; A'SetData(0,5); PRINT C'GetData(0),V'Type$ ! =>  1A
V'Val.PUTREF(*A); A'SetData(0,6); C=V'Val; PRINT C'GetData(0) ! =>  6
! Temporary objects in a chain of calls are destroyed; the result stays.
DEF OBJECT M,"*MASTER"
A'VltFree("Children")
N=M'Count; PRINT A'GetData.CALLV(1)'Val$,M'Count-N ! => two 0
C=A'Copy'VltForEach; PRINT M'Count-N,C'VltParent=A'VltID ! =>  1 1
A'VltFree("Children"); PRINT M'Count-N ! =>  0
N=C'Next; PRINT ERR ! =>  88
! Parts of an error message
DEF OBJECT E,"*ERROR"
PRINT E'Facility(-2147024891),E'Code(-2147024891),E'Severity(-2147024891) ! =>  7 5-1
E'Description$="x"
PRINT ERR,E'OleError=E'OleError ! =>  88 1
E'Clear(); PRINT E'OleError,E'Description$ ! =>  0
! Members of all objects
V'VltParent=5
PRINT ERR,V'VltHeight ! =>  88-1
V'VltHeight=9
V'VltAlias("Val","Worth"); V'Worth=8; PRINT V'Val ! =>  8
M'ListVltMethods=0; PRINT V'*
! => Add(),AddB(),Clear(),ExplicitByRef,Len,LenB,PassByRef,Type,Val,ValB,Worth,
! Without a message bus, no program offers objects.
DEF OBJECT G,"*GLOBAL"; PRINT G'Count ! =>  0
DEF OBJECT G,"*FOREACH"
PRINT ERR ! =>  12
PRINT V'Nothing
PRINT ERR ! =>  88
END
