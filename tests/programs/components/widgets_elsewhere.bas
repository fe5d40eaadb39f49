! Where the person sits at another machine the reason is no missing window.
! terminals: remote
SETERR *PROCEED
DEF OBJECT C,"QCalendarWidget"; PRINT MID(MSG(-1),1,68) ! => QCalendarWidget needs a window on the machine where the program runs
END
