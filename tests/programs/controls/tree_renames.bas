! terminals: window remote
! Users rename items of a tree. The program reads the new name, whichever item they choose next.
! user: double 6,0
! user: type Washers
! user: click 6,1
! user: double 6,1
! user: type M8/M10
! user: key Enter
LIST_BOX 32,@(0,0,30,8),OPT="eqA",SEP="/"; T=32; T'Edit=1
LIST_BOX LOAD 32,"Nuts|Bolts|"
FOR I=1 TO 4
OBTAIN @(0,20),K$; LIST_BOX READ 32,A$,E$; PRINT A$,ASC(E$)
NEXT
! => Nuts 1
! => Washers 67
! => Bolts 1
! => M8M10 67
