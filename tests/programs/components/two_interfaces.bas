! If two interfaces of a service have the same member, its name means the one of the interface that is named like the
! service, in any order of the interfaces. The full names reach both members.
! bus
FOR I=0 TO 1
DEF OBJECT T,"org.example.Calc/org/example/Calc"+TBL(I,"","/Turned")
PRINT T'Volume,T'org.example.Calc.Volume," ",T'org.example.Other.Volume$
PRINT T'Owner$," ",T'org.example.Calc.Owner$()," ",T'org.example.Other.Owner$
T'org.example.Other.Volume$="eight"
NEXT I
! =>  7 7 seven
! => org.example.Calc org.example.Calc org.example.Other
! =>  7 7 eight
! => org.example.Calc org.example.Calc org.example.Other
