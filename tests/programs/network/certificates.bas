! Client certificates: a server accepts those of known authorities, and learns the client's name.
D$=" -days 900 -newkey rsa:2048 -nodes 2>/dev/null"
SHELL WAIT "openssl req -x509 -keyout ca.key -out ca.pem -subj /CN=Authority"+D$
SHELL WAIT "for n in localhost mary; do openssl req -keyout $n.key -out $n.csr -subj /CN=$n"+D$+"; openssl x509 -req -in $n.csr -CA ca.pem -CAkey ca.key -days 900 -out $n.crt 2>/dev/null; cat $n.crt $n.key >$n.pem; done"
OPEN (1)"[tcp];0;BINDTO=127.0.0.1;SECURE=localhost.pem;CA=ca.pem"
A$=KEF(1); P$=A$(11); P$=P$(1,POS(";"=P$)-1); U$="[tcp]localhost;"+P$
SETERR *PROCEED
! A client without a certificate isn't reported to the program.
OPEN (2)U$+";SECURE;CA=ca.pem"; READ RECORD (1,TIM=.5)A$; PRINT ERR ! =>  0
CLOSE (2)
OPEN (2)U$+";SECURE=mary.pem;CA=ca.pem"; READ RECORD (1,TIM=9)A$; PRINT FIN(1,"X509_SUBJECT") ! => /CN=mary
PRINT FIN(2,"X509_SUBJECT"),FIN(2,"X509_ISSUER")            ! => /CN=localhost/CN=Authority
CLOSE (2); READ RECORD (1,TIM=9)A$; PRINT ERR               ! =>  2
! The host name is checked, also if BINDTO= sets the way to the host.
OPEN (2)"[tcp]127.0.0.1;"+P$+";SECURE=mary.pem;CA=ca.pem"; PRINT ERR,MSG(-1) ! =>  13Unable to connect securely: hostname mismatch (err/ret=0/0)
OPEN (2)"[tcp]localhost;"+P$+";BINDTO=127.0.0.1;SECURE=mary.pem;CA=ca.pem"; READ RECORD (1,TIM=9)A$; PRINT FIN(1,"X509_SUBJECT") ! => /CN=mary
CLOSE (2)
! The settings name certificates to trust, for programs that can't be changed.
OPEN (2)U$+";SECURE"; PRINT ERR                             ! =>  13
OPEN (2)"[tcp]localhost;"+P$+";SECURE=none.pem"; PRINT ERR  ! =>  13
OPEN (2)"[tcp];0;SECURE=mary.pem;CA=*"; PRINT ERR           ! =>  10
! Problems with a certificate or its key are reported; a key with a password is an error, not a question.
SHELL WAIT "cat mary.crt localhost.key >mixed.pem; openssl rsa -aes128 -passout pass:x -in mary.key 2>/dev/null | cat mary.crt - >locked.pem"
OPEN (2)"[tcp];0;SECURE=mixed.pem"; PRINT ERR,MSG(-1)       ! =>  13Private key does not match the certificate: key values mismatch (err/ret=0/0)
OPEN (2)"[tcp];0;SECURE=locked.pem"; PRINT ERR,MID(MSG(-1),1,22) ! =>  13Can not use PrivateKey
SHELL WAIT "openssl x509 -req -in localhost.csr -CA ca.pem -CAkey ca.key -days 0 -out old.crt 2>/dev/null; cat old.crt localhost.key >old.pem"
CLOSE (1); OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1;SECURE=old.pem"
OPEN (2)U$+";CA=ca.pem"; PRINT ERR,MSG(-1)                  ! =>  13Unable to connect securely: certificate has expired (err/ret=0/0)
