! terminals: window remote
! Typing replaces a suggested number, unless the first key is a cursor key.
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
