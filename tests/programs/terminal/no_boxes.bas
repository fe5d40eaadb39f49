! terminals: window
! not elsewhere: the settings are those of the person there
! Where a site wants no boxes, not even whoever insists on closing the window is asked.
! user: close
! user: close
! user: type go on
! user: key Enter
INPUT A$; PRINT CTL                   ! => -1999
INPUT A$; PRINT A$                    ! => go on
MSGBOX "Sure?","","YESNO",A$; PRINT A$  ! => OK
