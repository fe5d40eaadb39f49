! STARTTLS: connections switch from plain text to TLS on either side, or OPEN fails. No secret is sent unencrypted.
! beside: python3 peers.py
! beside => by TLS: AUTH secret
! beside => a handshake
! beside => a handshake
! beside => a handshake
! beside => answered by TLS
! beside => served again
! beside => served again
SHELL WAIT "openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >own.pem; echo yes >ready"
U$="[tcp]localhost;"+ENV("PORT")
OPEN (1,TIM=20)U$; READ RECORD (1)A$; PRINT A$              ! => 220 ready
WRITE RECORD (1)"STARTTLS"; READ RECORD (1)A$; PRINT A$     ! => go ahead
SETERR *PROCEED
OPEN (2)U$+";SOCKET="+STR(IND(1))+";SECURE=none.pem"; PRINT ERR ! =>  13
OPEN (2)U$+";SOCKET="+STR(IND(1))+";SECURE;CA=c.pem"; PRINT FIN(2,"X509_SUBJECT") ! => /CN=localhost
WRITE RECORD (2)"AUTH secret"; READ RECORD (2)A$; PRINT A$  ! => 235 welcome
CLOSE (2); CLOSE (1)
! A peer without TLS, and missing settings
OPEN (1)U$; READ RECORD (1)A$
OPEN (2)U$+";SOCKET="+STR(IND(1))+";SECURE"; PRINT ERR      ! =>  13
WRITE RECORD (1)"secret"; PRINT ERR                         ! =>  11
CERT$=""; OPEN (2)U$+";SECURE="+CERT$; PRINT ERR            ! =>  13
OPEN (2)U$+";CA="+CERT$; PRINT ERR                          ! =>  13
OPEN (2)"[tcp];0;SECURE="+CERT$; PRINT ERR                  ! =>  13
OPEN (2)"[tcp];0;SECURE=own.pem;CA="+CERT$; PRINT ERR       ! =>  10
CLOSE (1); SETERR 0
! As a server
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; N$="port"; GOSUB TELL_PORT
READ RECORD (1)A$; READ RECORD (1)A$; PRINT A$              ! => STARTTLS
WRITE RECORD (1)"go ahead"; OPEN (2)"[tcp];0;SOCKET="+STR(IND(1))+";SECURE=own.pem"
READ RECORD (2)A$; PRINT A$                                 ! => password
WRITE RECORD (2)"by TLS"; CLOSE (2); CLOSE (1)
! Clients that reconnect resume their TLS session, also if certificates are checked.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem;CA=c.pem"; N$="secure_port"; GOSUB TELL_PORT
FOR I=1 TO 4
ASKED: READ RECORD (1,END=ASKED)A$; IF A$="" GOTO ASKED
WRITE RECORD (1)"served"
NEXT
PRINT "done"                                                ! => done
END
TELL_PORT: A$=KEF(1); SERIAL N$; OPEN LOCK (3)N$; PRINT (3)A$(11,POS(";"=A$(11))-1); CLOSE (3); RETURN
