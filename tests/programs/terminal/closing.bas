! terminals: window remote
! exit: 1
! Closing the window is an event. If the user closes it repeatedly, a message box asks whether to end the program.
! user: close
! user: close
! user: answer No
! user: close
! user: close
! user: answer Yes
INPUT A$; PRINT CTL            ! => -1999
DEFCTL -1999=4
INPUT A$; PRINT CTL            ! =>  4
INPUT A$; PRINT "Still here"
