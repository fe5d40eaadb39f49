! terminals: window remote
! What is chosen is what people mean. Letters belong together only while nothing else comes between them.
! user: type b
! user: + key Enter
! user: + type n
! user: + key Enter
! user: + type bo
! user: + key Enter
! user: + type s
! user: + key Enter
! user: + type s
! user: + key Enter
PRINT 'CS',; LIST_BOX 1,@(0,0,20,6); LIST_BOX LOAD 1,"Bag|Bolt|Nut|Saw|Spade|"; SET_FOCUS 1
FOR I=1 TO 3; OBTAIN @(0,20),K$; LIST_BOX READ 1,A$; PRINT A$," ",; NEXT; PRINT "" ! => Bag Nut Bolt
! In an empty one all are still to come.
FOR I=1 TO 2; LIST_BOX WRITE 1,0; OBTAIN @(0,20),K$; LIST_BOX READ 1,A$; PRINT A$," ",; NEXT; PRINT "" ! => Saw Saw
