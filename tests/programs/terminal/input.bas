! terminals: script window remote
! Input from a script, keys with control values, and PREINPUT.
! input: first
! input: AB#
! input: 31122026
! input: é x
INPUT A$; PRINT A$,CTL                         ! => first 0
DEFCTL "#"=500
INPUT A$; PRINT A$,CTL,INPUT_TERMINATOR        ! => AB 500#
PRINT KEY_CODE(0,"#"),HEX(KEY_CODE(READ 0,500)) ! =>  5000123
DEFCTL "#"=*
INPUT A$; PRINT "[",A$,"]",CTL                 ! => [] 0
INPUT A$:"00-00-0000"; PRINT A$                ! => 31122026
ACCEPT A$; PRINT HEX(A$)                       ! => E9
ACCEPT A$; ACCEPT A$; ACCEPT B$; PRINT A$,HEX(B$)           ! => x0D
PREINPUT "A"
PREINPUT *"B",7
PRINT 'CI',                                    ! leaves what is to stay
INPUT A$; PRINT A$,CTL                         ! => B 7
A$="old"; PREINPUT "new"; INPUT EDIT A$; PRINT A$          ! => new
PREINPUT "",5; INPUT EDIT A$; PRINT A$,CTL     ! => new 5
INPUT (0,END=LAST)A$
LAST: PRINT "end"                              ! => end
