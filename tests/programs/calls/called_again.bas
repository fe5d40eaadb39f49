! A program that is called again finds its variables empty.
FOR WAY=1 TO 5; CALL "uses",WAY; NEXT WAY
! =>  5 7x|abc|
! =>  0 0||
! =>  0 0||
! =>  3 0k|abc|
! =>  0 0||

! PERFORM still lends it the caller's variables.
N=10
CALL "counts"                  ! =>  1
PERFORM "counts"               ! =>  11
CALL "counts"                  ! =>  1
PRINT N                        ! =>  11

! Methods of a class use its properties, whoever has called its program meanwhile.
CALL "points"; P=NEW("Point"); P'X=1
PRINT P'Get()                  ! =>  1
CALL "points;OTHER"
PRINT P'Get()                  ! =>  1

! A name with a point means a field of a record from an earlier call only if the program has created the record again.
DIM %SHOP$:"NO:C(3)"; %SHOP$="all"
CALL "shops",1                 ! => my
CALL "shops",0                 ! => all
CALL "shops",1                 ! => my
CALL "shops;TAKES",A$          ! What a shared record takes from a text goes back to it.
PRINT A$,%SHOP$                ! => newnew

! A program that has just been written is called by several names.
SERIAL "young"; OPEN LOCK (1)"young"; PRINT (1)"EXIT"; PRINT (1)"OTHER: EXIT"; CLOSE (1)
CALL "young"; CALL "young;OTHER"; CALL "young"; PRINT "on"  ! => on

! Each call reads the DATA lines from the beginning, also if the program calls itself.
CALL "months",2; CALL "months",1; PRINT ""        ! => JanJanFebFebJanFeb
