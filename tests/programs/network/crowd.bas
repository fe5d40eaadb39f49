! Many clients at two ports, one of them with TLS (crowd/peers.py): none delays the others or uses much processor time.
! beside: python3 peers.py
! beside => 900 who say nothing: less than 1 KB each
! beside => 100 who say nothing by TLS: less than 32 KB each
! beside => one that sends letter by letter, three that never stop: others are answered in time
! beside => nothing has grown
! beside => who never finishes his handshake is dropped after ten seconds
SHELL WAIT "openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >own.pem"
OPEN (2)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem"; OPEN (1)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"
A$=KEF(2); SERIAL "port"; OPEN LOCK (3)"port"; PRINT (3)A$(11,POS(";"=A$(11))-1); CLOSE (3)
DEF CLASS "Service"
METHOD Came(C) Came FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"; L=NEW("Service"); ON EVENT FROM S PROCESS L
ENABLE EVENT DATA 1; ENABLE EVENT DATA 2
%CUT$=""
WHILE %CUT$=""; WAIT .1; WEND
PRINT %CUT$                                                 ! => The connection was cut off: data may be missing
END
! The service returns its memory use in KB on request.
CAME: ENTER C; READ RECORD (C,TIM=0,ERR=GONE)A$
IF A$<>"?" RETURN
OPEN (9)"/proc/self/statm"; READ RECORD (9,SIZ=99)A$; CLOSE (9)
A$=A$(POS(" "=A$)+1); WRITE RECORD (C)STR(NUM(A$(1,POS(" "=A$)-1))*4)
RETURN
GONE: IF ERR=2 AND C=2 %CUT$=MSG(-1)
RETURN
