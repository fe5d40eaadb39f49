! A client of the first protocol version shows windows in whole cells, and gets an answer to each request.
! beside: python3 client.py
! beside => * level 0
! beside => P Hello[LF]
! beside => B 0001 00 01020201 OK
! beside => B - refused
! beside => ? Ready? | Question | YESNO
! beside => P Name: 
! beside => z
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"; READ (1,TIM=20)A$
REDIRECT 1                                                  ! a plain terminal first
TERMINAL WINDOW (0)80,25
PRINT "Hello"
BUTTON 1,@(1.5,2.5,1.01,.01)="OK"
BUTTON REMOVE 9,ERR=*NEXT
E=ERR; MSGBOX "Ready?","Question","YESNO",B$
INPUT "Name: ",A$
REDIRECT
PRINT A$,E,B$                                               ! => Ann 65YES
