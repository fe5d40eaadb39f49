! Partners need certificates. A client without one gets no process, and many silent connections don't disturb others.
! beside: until [ -s own.pem ]; do sleep .05; done; exec "$VLT_BUILD/vltwin" "-A:[tcp];$PORT;SECURE=own.pem;CA=ours.pem" public
CERTIFICATE$="openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout k.pem -out c.pem -subj /CN=localhost 2>/dev/null && cat c.pem k.pem >"
SHELL WAIT CERTIFICATE$+"other.pem; "+CERTIFICATE$+"new.pem; mv c.pem ours.pem; mv new.pem own.pem"
HQ$="[tcp]localhost;"+ENV("PORT"); SETERR *PROCEED
FOR I=1 TO 120; OPEN (I,TIM=20)HQ$; NEXT
PROCESS SERVER "ME" OPEN HQ$+";SECURE=own.pem;CA=ours.pem"
PROCESS SERVER "SHE" OPEN HQ$+";SECURE=other.pem;CA=ours.pem"
N=21; CALL "[rpc:ME]double",N; PRINT N                      ! =>  42
FOR I=1 TO 9; CALL "[rpc:SHE]double",N; NEXT; PRINT N,ERR   ! =>  42 86
SHELL WAIT "pgrep -cf 'A:[[]tcp.;"+ENV("PORT")+"' >count"
OPEN (121)"count"; READ RECORD (121,SIZ=1)A$; PRINT A$      ! => 2
SHELL WAIT "timeout 9 $VLT_BUILD/vltwin '-A:[tcp];0;BINDTO=0.0.0.0' . 2>said"
OPEN (122)"said"; READ (122)A$; PRINT A$      ! => Other machines can only connect with SECURE= and CA=
