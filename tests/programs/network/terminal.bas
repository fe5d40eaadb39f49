! REDIRECT: a connection becomes the program's terminal, and is released again.
! beside: python3 person.py
! beside => Your name? Mary
! beside => Hello Mary!
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"
READ (1,TIM=20)A$
REDIRECT 1
INPUT "Your name? ",A$; PRINT "Hello ",A$,"!"; B$=FIN(0,"IPADDR")
REDIRECT
PRINT A$,B$                                                 ! => Mary127.0.0.1
! A function in a PRINT list may close the terminal that the list is printed on.
DIM AWAY$:IOLIST FNBACK$(0)
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1)
OPEN (2)"[tcp]127.0.0.1"+A$(10,6); PRINT (2)"here"
! Options of an earlier OPEN don't hold for this one.
OPEN (3,RECORD_SIZE=80,ERR=*NEXT)"none"
REDIRECT "[tcp]127.0.0.1"+A$(10,6); REDIRECT; READ (1)A$
SETERR GONE; REDIRECT 1
PRINT "seen there"; PRINT AWAY$
GONE: PRINT ERR                                             ! =>  14
DEF FNBACK$(N)
REDIRECT
RETURN ""
END_DEF
