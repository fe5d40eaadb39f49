! terminals: script window remote
! CLIENT_CONTROL isn't available here (error 99), but errors in the statement itself are reported first.
SETERR *PROCEED
CLIENT_CONTROL 50,@(0,0,10,2)="Gauge","A",KEY="g",OPT="x",TBL="12",MSG="Tons",NAME=7; PRINT ERR ! =>  99
CLIENT_CONTROL 50,@(75,0,10,2)="Gauge","A"; PRINT ERR           ! =>  29
CLIENT_CONTROL 50,@(0,0,-1,2)="Gauge","A"; PRINT ERR            ! =>  41
CLIENT_CONTROL 50,@(0,0,10,2)="Gauge","A",KEY="gg"; PRINT ERR   ! =>  46
CLIENT_CONTROL READ 50,A$; PRINT ERR                            ! =>  99
CLIENT_CONTROL READ 50,"Value",A$,3; PRINT ERR                  ! =>  99
CLIENT_CONTROL READ 50,*,A$,32001; PRINT ERR                    ! =>  41
CLIENT_CONTROL WRITE 50,"Value",7,-2; PRINT ERR                 ! =>  41
CLIENT_CONTROL DEFCTL 50,5,""; PRINT ERR                        ! =>  46
CLIENT_CONTROL DEFCTL 50,*,A; PRINT ERR                         ! =>  99
CLIENT_CONTROL LOAD 50,2,*; PRINT ERR                           ! =>  99
CLIENT_CONTROL DISABLE 32001; PRINT ERR                         ! =>  41
CLIENT_CONTROL SHOW 50,ERR=OTHER; PRINT "no"
OTHER: PRINT ERR                                                ! =>  99
