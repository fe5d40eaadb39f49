! terminals: window remote
! Choosing list items by letters: letters belong together only if nothing else happens between them.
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
! user: key Alt+Down
! user: + key Down
! user: + key Down
! user: + key Escape
! user: + key F4
! user: type Max
! user: key Alt+Down
! user: + key Down
! user: + key Escape
! user: + key Enter
! user: key Alt+Down
! user: + key Down
! user: + key Enter
! user: type s
! user: answer OK
! user: type p
LIST_BOX 1,@(0,0,20,6); LIST_BOX LOAD 1,"Bag|Bolt|Nut|Saw|Spade|"; SET_FOCUS 1
FOR I=1 TO 3; OBTAIN @(0,20),K$; LIST_BOX READ 1,A$; PRINT A$," ",; NEXT; PRINT "" ! => Bag Nut Bolt
! In an empty list, the search begins with the first item.
FOR I=1 TO 2; LIST_BOX WRITE 1,0; OBTAIN @(0,20),K$; LIST_BOX READ 1,A$; PRINT A$," ",; NEXT; PRINT "" ! => Saw Saw

! A drop-down list: an item that was only highlighted isn't chosen.
DROP_BOX 2,@(30,0,15,6); DROP_BOX LOAD 2,"Austria|Belgium|Denmark|"; DROP_BOX WRITE 2,"Austria"; SET_FOCUS 2
OBTAIN @(0,20),K$; DROP_BOX READ 2,A$; PRINT CTL,A$ ! =>  4Austria
VARDROP_BOX 3,@(50,0,15,6); VARDROP_BOX LOAD 3,"Anna|Bert|"; SET_FOCUS 3
FOR I=1 TO 2; OBTAIN @(0,20),K$; VARDROP_BOX READ 3,A$; PRINT CTL,A$; NEXT
! =>  3Max
! =>  3Anna

! A message box ends a sequence of letters, too.
LIST_BOX 4,@(0,8,20,6),OPT="A"; LIST_BOX LOAD 4,"Pin|Saw|Spade|"; SET_FOCUS 4
FOR I=1 TO 2; OBTAIN @(0,20),K$; LIST_BOX READ 4,A$; IF I=1 THEN B$=A$; MSGBOX "Only one is left."
NEXT; PRINT B$," ",A$ ! => Saw Pin
