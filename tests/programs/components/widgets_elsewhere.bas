! If the user is on another machine, the error message for a widget gives that as the reason, not a missing window.
! terminals: remote
SETERR *PROCEED
DEF OBJECT C,"QCalendarWidget"; PRINT MID(MSG(-1),1,68) ! => QCalendarWidget needs a window on the machine where the program runs
END
