! terminals: window remote
! A short text closes when the user types on, and the program gets all letters. Escape and Enter only close it.
! user: type Miller
! user: key Enter
! user: key Escape
! user: type Bolt
! user: key Enter
! user: key Enter
! user: type Nut
! user: key Enter
FOR I=1 TO 3
SYS_HELP "'Name as on the invoice"; INPUT A$; PRINT A$
NEXT I
! => Miller
! => Bolt
! => Nut
