! Random bytes and damaged handshakes, sent to a port without TLS, to one with TLS, and from a server to a TLS client.
! beside: python3 peers.py
! beside => asked, and answered
! beside => answered by TLS
! beside => no client was fooled
SHELL WAIT "openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >own.pem"
OPEN (2)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem"; OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"
A$=KEF(2); SERIAL "port"; OPEN LOCK (3)"port"; PRINT (3)A$(11,POS(";"=A$(11))-1); CLOSE (3)
! A client that waits here stays connected during all handshakes at the other port.
LISTEN: A$=""; READ (1,ERR=LISTEN)A$,N,B$
IF A$<>"ask" AND A$<>"go on" GOTO LISTEN
WRITE RECORD (1)"answer"; IF A$="ask" GOTO LISTEN
SECURE: READ RECORD (2,TIM=20,END=SECURE)A$; IF A$="" GOTO SECURE
WRITE RECORD (2)"answer"; PORT$=A$(1,5); COUNT=NUM(A$(6))
FOOLED=0
FOR I=1 TO COUNT
OPEN (3,ERR=NEXT_ONE)"[tcp]localhost;"+PORT$+";SECURE;CA=c.pem"; FOOLED=FOOLED+1; CLOSE (3)
NEXT_ONE:
NEXT
WRITE RECORD (2)STR(FOOLED); CLOSE (2); PRINT "end"         ! => end
