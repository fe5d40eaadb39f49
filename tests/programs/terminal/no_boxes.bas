! terminals: window
! not elsewhere: the settings are those of the person there
! If message boxes are disabled, there is also none when the user closes the window repeatedly.
! user: close
! user: close
! user: type go on
! user: key Enter
INPUT A$; PRINT CTL                   ! => -1999
INPUT A$; PRINT A$                    ! => go on
MSGBOX "Sure?","","YESNO",A$; PRINT A$  ! => OK
