! A partner's programs and files are available, but nothing outside of the shared folder.
! beside: "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public 2>reports
PORT$=ENV("PORT"); HQ$="[tcp]127.0.0.1;"+PORT$
KEYED "public/rates",3
OPEN (1,TIM=20)HQ$; CLOSE (1)                               ! until he is there
SETERR *PROCEED
PROCESS SERVER "HQ" OPEN HQ$; PRINT ERR                     ! =>  0
PROCESS SERVER "hq" OPEN HQ$; PRINT ERR                     ! =>  11
PROCESS SERVER "thirteen long" OPEN HQ$; PRINT ERR          ! =>  10
! Arguments return as from any program.
DIM B[3],C$[1:2]; B[0]=7; N=1.5; A$="x"+$00FF$
CALL "[rpc:hq]double",N,A$,B{ALL}
PRINT N,HEX(A$),B[1]                                        ! =>  37800FF21 8
CALL "[rpc:HQ]fails"; PRINT ERR                             ! =>  42
CALL "[rpc:HQ]double",N; PRINT ERR                          ! =>  36
CALL "[rpc:XY]double",N; PRINT ERR                          ! =>  68
CALL "[rpc:HQ]../links.bas"; PRINT ERR                      ! =>  61
! The partner's programs know the fields of a record, calculate with the caller's settings, and return any exit number.
DIM CUST$:"NO:C(4),DISCOUNT:N(5)",R$:IOLIST A$,PARTS{ALL}; CUST.NO$="C1"; CUST.DISCOUNT=20; DIM R.PARTS[2]; R.PARTS[1]=4
PRECISION 4; CALL "[rpc:HQ]discount",CUST$,R$,ORDER$; PRECISION 2
PRINT CUST.NO$,CUST.DISCOUNT,R.PARTS[2],ORDER.NO$,ORDER.SUM ! => C1   16 8New   3.3333
CALL "[rpc:HQ]discount",ERR=LEFT
LEFT: PRINT ERR                                             ! =>  36
CALL "[rpc:HQ]fails;LATE"; PRINT ERR                        ! =>  300
CALL "[rpc:HQ]fails;BELOW",N; PRINT ERR                     ! => -1
CALL "[rpc:HQ]fails",CUST$; PRINT CUST.NO$,CUST.DISCOUNT    ! => C1   16
! A program that fails during a transaction has changed nothing, and leaves no locks. The next one can write.
KEYED "public/stock",5,0,-60,OPT="1"; OPEN (4)"public/stock"; WRITE (4,KEY="nut")50
CALL "[rpc:HQ]sell","nut",30,0; PRINT ERR                   ! =>  40
READ (4,KEY="nut",TIM=0)S; WRITE (4,KEY="nut",RETRY=0)S; PRINT S ! =>  50
CALL "[rpc:HQ]sell","nut",5,4; READ (4,KEY="nut")S; PRINT S ! =>  45
! The wait for a file in a transaction takes no longer than the statement allows.
OPEN (5)"[rpc:HQ]stock"; TRANSACTION BEGIN; WRITE (4,KEY="nut")1
WRITE (5,KEY="saw",RETRY=0)2; PRINT ERR                     ! =>  0
TRANSACTION RESTORE
! Ctrl+C ends the wait for a partner's record, as for a local one.
EXTRACT (4,KEY="nut")S; SHELL "sleep .5; kill -INT "+STR(SYSTEM_INFO(89)); SETESC ENOUGH
EXTRACT (5,KEY="nut",RETRY=99)S; PRINT "got it"
ENOUGH: PRINT ERR; READ (4)A$; READ (5,KEY="nut")S; PRINT S ! =>  127
! =>  45
CLOSE (5); CLOSE (4)
! Records, keys and their branches
OPEN (1)"[rpc:HQ]rates"
WRITE (1,KEY="EUR")1.0825,"euro"; WRITE (1,KEY="CHF")0.955,"franc"
SETERR MENDS; SELECT RATE,NAME$ FROM 1 BEGIN "" WHERE RATE/GOOD>0; NAMES$+=NAME$; NEXT RECORD
SETERR *PROCEED; PRINT NAMES$                               ! => franceuro
READ (1,KEY="EUR")RATE,NAME$; PRINT RATE,NAME$              ! =>  1.0825euro
READ (1,KEY="USD",DOM=NONE)RATE; PRINT "found"
NONE: PRINT KEF(1),KEL(1),RNO(1,KEY="EUR")                  ! => CHFEUR 2
WRITE (1,KEY="CHF",DOM=THERE)1; PRINT "written"
THERE: REMOVE (1,KEY="CHF"); PRINT KEF(1)                   ! => EUR
READ (1,KEY="CHF")RATE; PRINT ERR                           ! =>  11
PRINT FIN(1,"KEY_SIZE")                                     ! => 3
! Another process locks the record for a second: the service waits for it.
SHELL "$VLT_BUILD/vltwin hold"; REPEAT; WAIT .1; OPEN (2,ERR=*NEXT)"held"
UNTIL FIN(2,ERR=*NEXT)>""; CLOSE (2)
EXTRACT (1,KEY="EUR",ERR=*NEXT)RATE; PRINT RATE             ! =>  1.0825
! If a client disappears, its locks are released, whatever runs for it there.
WRITE (1,KEY="CHF")0.955; SHELL WAIT "timeout -s KILL 1 $VLT_BUILD/vltwin vanishes"
EXTRACT (1,KEY="CHF",TIM=9,ERR=*NEXT)RATE; PRINT RATE       ! =>  0.955
REMOVE (1,KEY="CHF")
! A partner can't write programs, nor the bytes of a file that has records.
OPEN (3,RECORD_SIZE=8)"[rpc:HQ]rates"; READ (3)A$; PRINT LEN(A$); WRITE (3)"text"; PRINT ERR; CLOSE (3) ! =>  8
! =>  13
DIM V[0]; V=1; OPEN (2)"[rpc:HQ]colours.txt"
READ (2,ERR=MEND)A$,V[V]; READ (2)B$; PRINT A$,B$           ! => redgreen
READ (2,END=LAST)A$; PRINT "more"
LAST: WRITE (2)"blue"; PRINT ERR                            ! =>  13
ERASE "[rpc:HQ]colours.txt"; PRINT ERR                      ! =>  61
OPEN (3)"[rpc:HQ]../links.bas"; PRINT ERR                   ! =>  61
OPEN (3)"[rpc:HQ]none"; PRINT ERR                           ! =>  12
! A link stays open as long as one of its files.
PROCESS SERVER "HQ" CLOSE; PRINT ERR                        ! =>  0
CLOSE (1); CLOSE (2)
PROCESS SERVER "HQ" CLOSE
PROCESS SERVER "HQ" CLOSE; PRINT ERR                        ! =>  12
! A program there never ends: the first Ctrl+C waits for the answer, the second one closes the link.
PROCESS SERVER "HQ" OPEN HQ$; SETESC CTRLC; SETERR 0
SHELL "for i in 1 2; do sleep 0.3; kill -INT "+STR(SYSTEM_INFO(89))+"; done"
CALL "[rpc:HQ]keeps"; PRINT "not reached"
CTRLC: SETERR *PROCEED; CALL "[rpc:HQ]double",N; PRINT ERR  ! =>  86
PROCESS SERVER "HQ" CLOSE
PROCESS SERVER "HQ" OPEN HQ$; CALL "[rpc:HQ]double",N,A$,B{ALL}; PRINT N ! =>  6
END
MEND: V=0; RETRY
MENDS: GOOD=1; RETRY
