! terminals: window remote
! Virtual lists: a list requests the rows that the user sees, chooses or sorts, and the program loads the whole range.
LIST_BOX 20,@(2,1,40,8),OPT="Ar",SEP=",",FORMAT="[No.]L10 [Name]L20"; L=20
L'ItemNeededCtl=600; L'ItemCount=500; L'SortOnHdrClick=1
LIST_BOX WRITE 20,250; LIST_BOX LOAD 20,495,"495,Smith"; SET_FOCUS 20
! user: key End
! user: key PageUp
! user: key Home
! user: + key End
! user: + key Up
! user: click 4,1
! user: key Home
! user: key F4
REPEAT; OBTAIN @(0,20),K$; EVENT=CTL
IF EVENT=600 THEN FOR I=L'ItemNeededFrom TO L'ItemNeededTo; LIST_BOX LOAD 20,I,STR(I)+",Customer"; NEXT
IF EVENT=20 THEN LIST_BOX READ 20,A$; PRINT A$,L'ItemCount
UNTIL EVENT=4
L'Item=2; ! => 500,Customer 500
! => 495,Smith 500
! => 1,Customer 500
! => 500,Customer 500
! => 499,Customer 500
! => 1,Customer 500
PRINT L'ItemText$,L'ItemCount ! => 10,Customer 500
