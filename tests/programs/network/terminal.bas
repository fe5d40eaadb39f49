! A connection takes the place of the terminal, and gives it back.
! beside: python3 person.py
! beside => Your name? Mary
! beside => Hello Mary!
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"
READ (1,TIM=20)A$
REDIRECT 1
INPUT "Your name? ",A$; PRINT "Hello ",A$,"!"; B$=FIN(0,"IPADDR")
REDIRECT
PRINT A$,B$                                                 ! => Mary127.0.0.1
