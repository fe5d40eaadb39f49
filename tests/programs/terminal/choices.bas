! terminals: window
! What closing a window and F10 mean is the program's choice.
! user: close
! user: key F10
! user: key F10
! user: key Down
! user: key Enter
SET_PARAM 'F4'
INPUT A$; PRINT CTL                  ! =>  4
DEFCTL $000079$=10
INPUT A$; PRINT CTL                  ! =>  10
SET_PARAM 'FT'
MENU_BAR 100,"-[&File],F:[&Open=1,&Close=2]"
INPUT A$; PRINT CTL                  ! =>  1
