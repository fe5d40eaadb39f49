! A program that was called before finds its variables made, and empty.
FOR WAY=1 TO 5; CALL "uses",WAY; NEXT WAY
! =>  5 7x|abc|
! =>  0 0||
! =>  0 0||
! =>  3 0k|abc|
! =>  0 0||

! PERFORM lends it the caller's all the same.
N=10
CALL "counts"                  ! =>  1
PERFORM "counts"               ! =>  11
CALL "counts"                  ! =>  1
PRINT N                        ! =>  11

! Methods of a class go to its properties, whoever has called its program meanwhile.
CALL "points"; P=NEW("Point"); P'X=1
PRINT P'Get()                  ! =>  1
CALL "points;OTHER"
PRINT P'Get()                  ! =>  1
