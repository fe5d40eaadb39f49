! An event serves a port: each client gets its own answer, however long the previous one takes.
! beside: python3 ask.py
! beside => for client 0
! beside => for client 1
! beside => for client 2
! beside => for one who asks in parts
! beside => for the next one
DEF CLASS "Service"
PROPERTY Answers
METHOD Came(C) Came FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"; H=NEW("Service"); ON EVENT FROM S PROCESS H
OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"; ENABLE EVENT DATA 1
WHILE H'Answers<5; WAIT .1; WEND
END
CAME: READ RECORD (1,TIM=0,ERR=*RETURN)A$; IF A$="" RETURN
WHILE A$(LEN(A$))="+"; READ RECORD (1)B$; A$=A$(1,LEN(A$)-1)+B$; WEND
WAIT .2; WRITE RECORD (1)"for "+A$; Answers++; RETURN
