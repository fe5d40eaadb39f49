! Security: a fake database server gets the password in plain text only with TLS, and an eavesdropper never gets it.
! beside: python3 server.py
! beside => native: scrambled, by TLS
! beside => mysql_clear_password: geheim, by TLS
! beside => native: scrambled, in plain text
! beside => mysql_clear_password: nothing, in plain text
! beside => dialog: nothing, in plain text
SHELL WAIT "until test -e listens; do sleep .02; done"
S$="[mysql]127.0.0.1:"+ENV("PORT")+";shop;customers;KEY=id;USER=anna;PSWD=geheim"
FOR I=1 TO 5
OPEN (1,ERR=*NEXT)S$
IF I>3 THEN PRINT MSG(-1)
NEXT I
! => The password was not sent: the server wants it unencrypted, and has no TLS
! => The password was not sent: the server wants it unencrypted, and has no TLS
