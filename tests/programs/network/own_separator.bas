! terminals: window remote
! user: type Šimek
! user: key Enter
! user: answer OK
! What stands between fields is the program's choice, also where it is shown: a name that has no such letter stays whole.
SET_PARAM 'FS'=31
MULTI_LINE 1,@(2,5,20,1); SET_FOCUS 1; OBTAIN (0,SIZ=1,ERR=*NEXT)A$
MULTI_LINE READ 1,M$; PRINT M$                          ! => Šimek
MSGBOX "Ann"+SEP+"Bob","Who","OK",B$; PRINT B$          ! => OK
