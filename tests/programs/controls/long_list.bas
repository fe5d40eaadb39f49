! not elsewhere: each LOAD would be a request
! Loading an item takes the same time, however many items are missing and haven't been requested.
LIST_BOX 20,@(2,1,40,8),OPT="r",FORMAT="[No.]L10"; L=20; L'ItemCount=500000
FOR I=1 TO 500000; LIST_BOX LOAD 20,I,STR(I); NEXT
LIST_BOX FIND 20,500000,A$; PRINT A$,L'ItemCount     ! => 500000 500000
