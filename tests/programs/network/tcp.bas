! Both sides of a TCP connection in one program.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"
A$=KEF(1); PORT$=A$(11); PORT$=PORT$(1,POS(";"=PORT$)-1)
PRINT A$(1,10)                                              ! => 127.0.0.1;
SETERR *PROCEED
READ (9)A$; READ (1,TIM=0)A$; PRINT ERR                     ! =>  0
OPEN (2)"[tcp]localhost;"+PORT$
READ RECORD (1)A$; PRINT LEN(A$),KEY(1),IND(1)>0            ! =>  0127.0.0.1 1
WRITE RECORD (2)"hello"+$8A$+"you"
READ RECORD (1,SIZ=5)A$; PRINT A$                           ! => hello
READ RECORD (1)A$; PRINT HEX(A$)                            ! => 8A796F75
PRINT (1)"one","two"
PRINT (1)"three"
READ RECORD (2,SIZ=8)A$; PRINT HEX(A$)                      ! => 6F6E6574776F0D0A
! A second client; the program can write to either of them.
FIRST=IND(1)
OPEN (3)"[tcp]127.0.0.1;"+PORT$
READ RECORD (1)A$; SECOND=IND(1); PRINT SECOND<>FIRST       ! =>  1
WRITE RECORD (1,IND=FIRST)"to 2"
WRITE RECORD (1,IND=SECOND)"to 3"
READ RECORD (3)A$; PRINT A$                                 ! => to 3
WRITE RECORD (1,IND=9999)"x"; PRINT ERR                     ! =>  11
! The end of one connection, which IND( and KEY( still name
CLOSE (3)
READ RECORD (1)A$; PRINT ERR,IND(1)=SECOND,KEY(1)           ! =>  2 1127.0.0.1
WRITE RECORD (1)"x"; PRINT ERR                              ! =>  11
! Writing to a closed connection is an error, and READ still reports its end.
SHELL WAIT "bash -c ': >/dev/tcp/127.0.0.1/"+PORT$+"'"; READ RECORD (1)A$; GONE=IND(1)
WRITE RECORD (1)"never read"; WRITE RECORD (1)"x"; PRINT ERR ! =>  3
READ RECORD (1)A$; PRINT ERR,IND(1)=GONE                    ! =>  2 1
REMOVE (1,IND=FIRST)
READ RECORD (2,SIZ=100)A$; READ RECORD (2)A$; PRINT ERR,"[",KEF(2),"]" ! =>  2[]
CLOSE (1); CLOSE (2)
OPEN (2)"[tcp]127.0.0.1;"+PORT$; PRINT ERR                  ! =>  12
PRINT MSG(-1)                                               ! => [TCP][Winsock]Error status:10061 (-1:<Unk>) Connection refused
OPEN (2,TIM=0.3)"[tcp]127.0.0.1;"+PORT$; PRINT ERR           ! =>  0
OPEN (2)"[tcp]127.0.0.1"; PRINT ERR                         ! =>  10
OPEN (2)"[tcp]127.0.0.1;80x"; PRINT ERR                     ! =>  10
OPEN (2)"[tcp]255.255.255.255;80"; PRINT ERR                ! =>  10
OPEN (2)"[tcp]127.0.0.1;80;SINGLE"; PRINT ERR               ! =>  10
WAIT 0.1                                                    ! nothing is left of those that failed
