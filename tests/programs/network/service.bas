! A service and badly behaved clients (service/peers.py).
! beside: python3 peers.py
! beside => 200 say nothing, and the next is answered in time
! beside => asked by halves: 5
! beside => stopped sending, and got: 7
! beside => the next one after him who reads nothing: 9
! beside => talks on when all is said, and hears 1000000
! beside => also when the program has ended: 1000000
! input: go
SHELL WAIT "openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >own.pem"
OPEN (2,SIZ=9000)"[tcp];"+ENV("PORT")+";BINDTO=127.0.0.1"
OPEN (1)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem"
A$=KEF(1); SERIAL "port"; OPEN LOCK (3)"port"; PRINT (3)A$(11,POS(";"=A$(11))-1); CLOSE (3)
! A TLS client, while 200 others haven't finished their handshake
READ (1,TIM=20)A$; READ RECORD (1,TIM=20)A$; WRITE RECORD (1)A$; CLOSE (1)
PRINT A$                                                    ! => anybody there?
! Lines with sums arrive in any pieces, until a client requests the large string.
L$=""
AGAIN: READ RECORD (2,TIM=30,END=AGAIN)A$; L$=L$+A$; P=POS($0A$=L$); IF P=0 GOTO AGAIN
A$=L$(1,P-1); L$=""
IF A$(1,3)="sum" PRINT (2)STR(NUM(A$(5,1))+NUM(A$(7,1))); GOTO AGAIN
IF A$="long" WRITE RECORD (2)DIM(1000000,"x"); REMOVE (2); GOTO AGAIN
IF A$="end" GOTO LAST
WRITE RECORD (2,TIM=1,ERR=LATE)DIM(30000000,"x"); PRINT "all sent"
LATE: PRINT "gave up",ERR                                   ! => gave up 0
GOTO AGAIN
LAST: WRITE RECORD (2)DIM(1000000,"x"); PRINT "end"         ! => end
