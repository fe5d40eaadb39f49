! terminals: guest
! The user's permission is valid only for the access that was requested.
! user: answer Once
! user: answer No
! user: answer Always in this folder
! user: answer No
SETERR *PROCEED
SERIAL "notes"; DIRECTORY "exports"
OPEN INPUT (1)"[rmt]notes"; CLOSE (1); PRINT "read"      ! => read
OPEN INPUT (1)"[rmt]notes"; CLOSE (1); PRINT "again"     ! => again
ERASE "[rmt]notes"; PRINT ERR                            ! =>  61
OPEN (1)"[rmt]exports"; CLOSE (1); PRINT "listed"        ! => listed
SERIAL "[rmt]exports/a"; PRINT "made"                    ! => made
SERIAL "[rmt]beside",ERR=*NEXT
PRINT ERR                                                ! =>  61
