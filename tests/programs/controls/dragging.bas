! terminals: window remote
! Drag and drop between lists, where the program allows it.
SETERR *PROCEED
LIST_BOX 30,@(0,1,10,5); LIST_BOX LOAD 30,"a|b|"
LIST_BOX 31,@(20,1,10,5)
DROP 30 TO 31 DISABLE; PRINT ERR                   ! =>  65
DROP 30 TO 31 RETURN 500; DROP 30 TO 31 DISABLE; DROP 30 TO 31 ENABLE; PRINT ERR ! =>  65
DROP 30 TO 99 RETURN 1; PRINT ERR                  ! =>  65

! All selected rows are dragged together. A click on one of them, without dragging, selects only this one.
LIST_BOX 32,@(40,1,10,5),OPT="#"; LIST_BOX LOAD 32,"a|b|c|d|"
LIST_BOX 33,@(60,1,10,5); C=33; DROP 32 TO 33 RETURN 501
! user: click 42,1
! user: click Ctrl+42,2
! user: click Ctrl+42,4
! user: drag 42,2 62,3
! user: click 42,2
! user: key Tab
REPEAT; OBTAIN @(0,20),K$; V=CTL; LIST_BOX READ 32,A$; PRINT V," ",A$; UNTIL V=32
! =>  501 a|b|d|
! =>  32 b|
