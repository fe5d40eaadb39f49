! terminals: window
! not elsewhere: the settings are not his
! args: -C:quiet.ini
! Where no box may ask whether to try again, a device that takes nothing ends the statement.
OPEN (1)"LPT1"
SETERR *PROCEED
PRINT (1)"Hello"
PRINT ERR                            ! =>  4
