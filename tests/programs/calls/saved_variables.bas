! SAVE DATA and LOAD DATA: variables in files, and such files as sets that are searched first.
A=12.5; B$="XY"; C%=3; D=1/3*1000000000000
SAVE DATA "all"; SAVE DATA "some",B$
B$="changed"; CLEAR A,C%
CALL "reads" ! =>  12.5XY 3
PRINT A,B$ ! =>  0changed
LOAD DATA "all"; LOAD DATA "some"
PRINT A,B$ ! =>  12.5XY
! Variables of a set can't be changed or passed by reference.
SETERR *PROCEED
A=1; PRINT ERR ! =>  61
CALL "changes",A; PRINT A ! =>  12.5
DROP DATA "all"; PRINT A,B$ ! =>  0XY
DROP DATA "some"; PRINT A,B$ ! =>  0changed
DROP DATA "some"; PRINT ERR ! =>  17
! A simple variable is saved even if an array has the same name.
A=7; DIM A[2]; DIM E[2]; E[1]=1; SAVE DATA "plain"
CLEAR; SETERR *PROCEED; LOAD DATA "plain"
E=5; PRINT A,E ! =>  7 5
DROP DATA "plain"
! ENTER without names also takes the caller's sets.
LOAD DATA "some"; CALL "shares" ! => XY
DROP DATA "some"
A$=$00$; A$*=65536; SAVE DATA "some",A$; PRINT ERR ! =>  46
