! terminals: window
! At the prompt, events of the window aren't commands, whatever control values the program has assigned to them.
! user: type PRINT "typed 
! user: menu Help/Program
! user: type to the end"
! user: key Enter
! user: type 10 PRINT
! user: key Enter
! user: type ERASE "orders"
! user: close
! user: answer Yes
! user: close
! user: answer No
DEFCTL -1999=4
ESCAPE
! => 0150 ESCAPE
! => 1>
! => 1>
! => typed to the end
! => 1>
! => 1>
! => 1>
