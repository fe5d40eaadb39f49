! A client reports the values of its fields in advance. If it sends more than a user would, READ asks it for the value.
! beside: python3 client.py
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"; READ (1,TIM=20)A$
REDIRECT 1
TERMINAL WINDOW (0)80,25
MULTI_LINE 1,@(1,1,10,1)
FOR I=1 TO 2; OBTAIN K$; MULTI_LINE READ 1,A$; HEARD$+=A$+" "; NEXT
REDIRECT
PRINT HEARD$                                                ! => told asked
