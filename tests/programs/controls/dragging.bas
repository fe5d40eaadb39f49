! terminals: window remote
! Items are dragged where a program lets them.
! user: key F5
SETERR *PROCEED
LIST_BOX 30,@(0,1,10,5); LIST_BOX LOAD 30,"a|b|"
LIST_BOX 31,@(20,1,10,5)
DROP 30 TO 31 DISABLE; PRINT ERR                   ! =>  65
DROP 30 TO 31 RETURN 500; DROP 30 TO 31 DISABLE; DROP 30 TO 31 ENABLE; PRINT ERR ! =>  65
DROP 30 TO 99 RETURN 1; PRINT ERR                  ! =>  65
