! Partners can't leave the shared folder by any form of a file name, and their commands don't wait there for a CLOSE.
! beside: "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public
SHELL WAIT "mkdir public2; echo 9000 | tee public2/list >salaries.txt; echo 'SERIAL ""ran""' >payout; cd public; for l in salaries price_list; do ln -s ../salaries.txt $l; done; ln -s ../payout payout"
HQ$="[tcp]127.0.0.1;"+ENV("PORT"); KEYED "public/stock",3
OPEN (1,TIM=20)HQ$; CLOSE (1)
PROCESS SERVER "HQ" OPEN HQ$; SETERR *PROCEED
OPEN (1)"[rpc:HQ]salaries"; PRINT ERR                       ! =>  61
OPEN (1)"[rpc:HQ]SALARIES "; PRINT ERR                      ! =>  61
OPEN (1)"[rpc:HQ]price*list"; PRINT ERR                     ! =>  61
OPEN (1,ERR=*NEXT)"[rpc:HQ]../public2/list"; PRINT "open"
CALL "[rpc:HQ]payout"; PRINT ERR                            ! =>  61
CALL "[rpc:HQ]payout ;X"; PRINT ERR                         ! =>  61
N=21; CALL "[rpc:HQ]double",N; PRINT N                      ! =>  42
OPEN (1)"[rpc:HQ]stock"; WRITE (1,KEY="A01")1
MNEMONIC (1)'*R'="touch ran"; PRINT (1)"x"; PRINT ERR       ! =>  61
CLOSE (1)
OPEN (1)"[rpc:HQ]stock"; MNEMONIC (1)'*X'="double"; PRINT (1)"x"; PRINT ERR ! =>  61
CLOSE (1); OPEN (2)"public/ran"; PRINT ERR                  ! =>  12
! A partner can't set the field separator of the service's records, and only complete messages are accepted.
SHELL WAIT "python3 strangers.py"                           ! => refused: 61
                                                            ! => heard: b''
                                                            ! => refused: 41
! Keys that the file doesn't have
OPEN (1)"[rpc:HQ]stock"; K$=KEY(1,KNO=1); PRINT ERR         ! =>  80
READ (1,KNO=7,KEY="A01")N; PRINT ERR                        ! =>  80
READ (1,KNO=0,KEY="A01")N; PRINT N                          ! =>  1
