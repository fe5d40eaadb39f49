! SAVE DATA and LOAD DATA: variables in files, and such files as sets that are searched first.
A=12.5; B$="XY"; C%=3; D=1/3*1000000000000
SAVE DATA "all"; SAVE DATA "some",B$
B$="changed"; CLEAR A,C%
CALL "reads" ! =>  12.5XY 3
PRINT A,B$ ! =>  0changed
LOAD DATA "all"; LOAD DATA "some"
PRINT A,B$ ! =>  12.5XY
! They can be neither changed nor passed by reference.
SETERR *PROCEED
A=1; PRINT ERR ! =>  61
CALL "changes",A; PRINT A ! =>  12.5
DROP DATA "all"; PRINT A,B$ ! =>  0XY
DROP DATA "some"; PRINT A,B$ ! =>  0changed
DROP DATA "some"; PRINT ERR ! =>  17
! A plain variable is saved also when an array has its name.
A=7; DIM A[2]; DIM E[2]; E[1]=1; SAVE DATA "plain"
CLEAR; SETERR *PROCEED; LOAD DATA "plain"
E=5; PRINT A,E ! =>  7 5
DROP DATA "plain"
! ENTER alone takes the caller's sets as well.
LOAD DATA "some"; CALL "shares" ! => XY
DROP DATA "some"
A$=$00$; A$*=65536; SAVE DATA "some",A$; PRINT ERR ! =>  46
