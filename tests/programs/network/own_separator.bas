! terminals: window remote
! user: type Šimek
! user: key Enter
! user: answer OK
! A program's field separator also holds on the machine that shows it, so a name with the letter Š stays complete.
SET_PARAM 'FS'=31
MULTI_LINE 1,@(2,5,20,1); SET_FOCUS 1; OBTAIN (0,SIZ=1,ERR=*NEXT)A$
MULTI_LINE READ 1,M$; PRINT M$                          ! => Šimek
MSGBOX "Ann"+SEP+"Bob","Who","OK",B$; PRINT B$          ! => OK
