! terminals: window
! not elsewhere: widgets stand in windows of the machine where the program runs
! Tab includes widgets in its order, and typing replaces the value of a spin box.
! user: key Tab
! user: type 42
! user: key Tab
! user: type 7
! user: key F4
DEF OBJECT A,@(2,1,20,1),"QLineEdit"
DEF OBJECT B,@(2,3,20,1),"QSpinBox"; B'maximum=500
SET_FOCUS A
OBTAIN @(0,9),Q$; PRINT STR(B'value),"/",A'text$ ! => 42/7

! Enter is reported once, if the program has asked for this event.
! user: key Enter
! user: key F4
ON EVENT "returnPressed" FROM A PREINPUT 602
SET_FOCUS A
OBTAIN @(0,9),Q$; PRINT CTL ! =>  602
OBTAIN @(0,9),Q$; PRINT CTL ! =>  4
