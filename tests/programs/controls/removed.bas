! terminals: window remote
! The method that handles a click may remove the control that was clicked.
! user: click 3,1
! user: type x
DEF CLASS "Listener"
METHOD Typed(C) Typed FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"
L=NEW("Listener")
ON EVENT FROM S PROCESS L
BUTTON 10,@(0,1,8,1)="OK"
ENABLE EVENT DATA 0
OBTAIN @(0,20),K$
DISABLE EVENT DATA 0
SETERR *PROCEED
PRINT CTL                                          ! =>  10
BUTTON READ 10,A$; PRINT ERR                       ! =>  65
STOP
TYPED: ENTER C; BUTTON REMOVE 10,ERR=*NEXT; RETURN
