! terminals: window
! not elsewhere: the settings are not his
! args: -C:quiet.ini
! A device refuses output: if no message box can offer a retry, the statement fails.
OPEN (1)"LPT1"
SETERR *PROCEED
PRINT (1)"Hello"
PRINT ERR                            ! =>  4
