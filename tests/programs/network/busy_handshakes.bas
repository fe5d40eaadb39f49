! Denial of service: a client that sends empty TLS records as fast as it can doesn't delay the others.
! beside: python3 updates.py
! beside => others are answered meanwhile
SHELL WAIT "openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >own.pem"
OPEN (1)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem"
A$=KEF(1); SERIAL "port"; OPEN LOCK (3)"port"; PRINT (3)A$(11,POS(";"=A$(11))-1); CLOSE (3)
SERVE: READ RECORD (1,TIM=30,END=SERVE)A$; IF A$="" THEN GOTO SERVE
IF A$="all" THEN CLOSE (1); END
WRITE RECORD (1)A$; GOTO SERVE
