! TLS checks the chain and the name of a certificate, unless the program trusts this certificate itself.
MAKE$="openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem"
SHELL WAIT MAKE$+" -subj /CN=scales.local 2>/dev/null && cat c.pem k.pem >own.pem"
OPEN (1)"[tcp];0;BINDTO=127.0.0.1;SECURE=own.pem"
A$=KEF(1); PORT$=A$(11); PORT$=PORT$(1,POS(";"=PORT$)-1)
SETERR *PROCEED
OPEN (2)"[tcp]localhost;"+PORT$+";SECURE"; PRINT ERR        ! =>  13
PRINT MSG(-1)                                               ! => Unable to connect securely: self-signed certificate (err/ret=0/0)
OPEN (2)"[tcp]localhost;"+PORT$+";SECURE;CA=c.pem"
READ RECORD (1)A$; PRINT LEN(A$)                            ! =>  0
WRITE RECORD (2)DIM(20000,"x"); N=0
REPEAT
READ RECORD (1,SIZ=3000)A$; N=N+LEN(A$)
UNTIL N=20000 OR LEN(A$)=0
PRINT N                                                     ! =>  20000
PRINT FIN(2,"X509_SUBJECT")                                 ! => /CN=scales.local
PRINT FIN(2,"X509_KEYTYPE"),FIN(2,"MY_X509_SUBJECT")        ! => RSA:2048 bits<No X509>
CLOSE (2); READ RECORD (1,END=*NEXT)A$

! The first answer comes immediately.
LEAST=1
FOR I=1 TO 10
OPEN (2)"[tcp]localhost;"+PORT$+";SECURE;CA=c.pem"; READ RECORD (1)A$; WRITE RECORD (2)"a"; READ RECORD (1)A$
X=TIMER(0); WRITE RECORD (1)"b"; READ RECORD (2,SIZ=1)A$; LEAST=MIN(LEAST,TIMER(1))
CLOSE (2); READ RECORD (1,END=*NEXT)A$
NEXT I
PRINT LEAST<.02                                             ! =>  1
OPEN (2)"[tcp]localhost;"+PORT$+";SECURE=none.pem"; PRINT ERR,MSG(-1) ! =>  13Can not find certificate file (err/ret=0/0)
OPEN (3)"[tcp];0;SECURE"; PRINT ERR                         ! =>  13
