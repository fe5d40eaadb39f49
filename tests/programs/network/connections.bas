! A server with several clients: reading, answering, and closed connections.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); P$=A$(11); P$=P$(1,POS(";"=P$)-1); U$="[tcp]127.0.0.1;"+P$
OPEN (2)U$; READ RECORD (1)A$
PRINT (2)"x"+$0A$+"y",; READ RECORD (1)A$; PRINT HEX(A$)    ! => 780D0A79
WRITE (2)"f",5; READ (1)A$,N; PRINT A$,N                    ! => f 5
SETERR *PROCEED
REMOVE (2); PRINT ERR                                       ! =>  13
READ (1,IND=99,DOM=NONE)A$; PRINT "found"
NONE: PRINT ERR                                             ! =>  11
! A client gets its own channel.
C=IND(1); OPEN (3)"[tcp]x;0;SOCKET="+STR(C)
WRITE RECORD (3)"by itself"; READ RECORD (2)A$; PRINT A$    ! => by itself
WRITE RECORD (1,IND=C)"x"; PRINT ERR                        ! =>  11
WRITE RECORD (2)"to 3"; READ RECORD (3)A$; PRINT A$         ! => to 3
CLOSE (2); CLOSE (3); CLOSE (1)
! No other open file of this process can be used as a connection.
OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1"; N=0
FOR I=3 TO 30
OPEN (2,ERR=NO_SOCKET)"[tcp];0;SOCKET="+STR(I); N=N+1; CLOSE (2)
NO_SOCKET:
NEXT
PRINT N; CLOSE (1)                                          ! =>  0
! SINGLE: one client at a time
OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1;SINGLE"
OPEN (2)U$; READ RECORD (1)A$; OPEN (3)U$
READ RECORD (3)A$; PRINT ERR                                ! =>  2
READ RECORD (1,TIM=0)A$; PRINT ERR                          ! =>  0
CLOSE (2); CLOSE (3); CLOSE (1)
! A client that loses its power is noticed within half a minute: keep-alive begins after ten seconds of silence.
OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1;KEEPALIVE"; OPEN (2)U$; READ RECORD (1)A$
SHELL WAIT "awk '$2~/:"+HEX(BIN(NUM(P$),2))+"$/ && $4==""01"" {print $6<=""02:000003E8""}' /proc/net/tcp" ! => 1
CLOSE (2); CLOSE (1)
! A client that has sent data already continues on another channel, and the port serves the next one.
OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1"; OPEN (2)U$; READ RECORD (1)A$; WRITE RECORD (2)"early"; WAIT .2
OPEN (3)"[tcp]x;0;SOCKET="+STR(IND(1)); READ RECORD (3)A$; READ RECORD (1,TIM=0)B$; PRINT A$,ERR ! => early 0
CLOSE (3); CLOSE (2); CLOSE (1)
! A client answers while the program waits for something else.
DEF CLASS "Service"
METHOD Came(C) Came FOR EVENT "DataAvailable"
END_DEF
OPEN (1)"[tcp];"+P$+";BINDTO=127.0.0.1"; OPEN (2)U$
DEF OBJECT S,"*system"; L=NEW("Service"); ON EVENT FROM S PROCESS L; ENABLE EVENT DATA 1
WRITE RECORD (2)"ask"; WAIT .5
READ RECORD (2,TIM=0)A$; PRINT A$                           ! => answered ask
! Data that arrived before the event was enabled is reported, too.
DISABLE EVENT DATA 1; WRITE RECORD (2)"early"; WAIT .2; ENABLE EVENT DATA 1; WAIT .2
READ RECORD (2,TIM=0)A$; PRINT A$                           ! => answered early
END
CAME: ENTER C; READ RECORD (C,TIM=0,ERR=*NEXT)A$; IF A$<>"" WRITE RECORD (C)"answered "+A$
RETURN
