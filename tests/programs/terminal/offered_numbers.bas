! terminals: window remote
! A number that is offered is typed over, unless a cursor key comes first.
! user: type 9
! user: key Enter
! user: type 7
! user: key Enter
! user: key Left
! user: type 7
! user: key Enter
! user: key Enter
P=0; OBTAIN EDIT @(0,5),P:"##,##0.00"; PRINT P ! =>  9
Q=12; OBTAIN EDIT @(0,6),Q:"##0"; PRINT Q ! =>  7
Q=12; OBTAIN EDIT @(0,7),Q:"##0"; PRINT Q ! =>  172
OBTAIN EDIT @(0,8),Q:"##0"; PRINT Q ! =>  172
