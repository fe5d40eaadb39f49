! terminals: window
! The program decides what closing the window and F10 mean.
! user: close
! user: key F10
! user: key F10
! user: key Down
! user: key Enter
! user: menu File/Close
! user: menu File/Close
! user: key Enter
SET_PARAM 'F4'
INPUT A$; PRINT CTL                  ! =>  4
DEFCTL $000079$=10
INPUT A$; PRINT CTL                  ! =>  10
SET_PARAM 'FT'
MENU_BAR 100,"-[&File],F:[&Open=1,&Close=2]"
INPUT A$; PRINT CTL                  ! =>  1
! A window uses the menus of the one below it until it gets its own, or none.
PRINT 'WINDOW'(5,5,30,10,"Note"),
INPUT A$; MENU_BAR READ P$; PRINT CTL,P$   ! =>  2FC
MENU_BAR DISABLE "FO"
MENU_BAR CLEAR
INPUT A$; PRINT CTL                  ! =>  0
MENU_BAR GOTO,ERR=NONE; END
NONE: PRINT ERR                      ! =>  65
