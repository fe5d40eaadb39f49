! Reading backwards ends at the first row, however long the program takes.
! databases: sqlite
OPEN (9)"[odb]test;;"; WRITE RECORD (9)"create table days(id varchar(4) primary key, name varchar(10))"
OPEN (1)"[odb]test;days;KEY=id"
FOR I=1 TO 4; WRITE (1)STR(I),STR(I); NEXT I
FOR PAUSE=0 TO 1
  READ (1,KEY="4",POSITION=-1)A$; PRINT A$,
  FOR I=1 TO 9; READ (1,END=*BREAK,POSITION=-1)A$; PRINT A$,; WAIT PAUSE*1.1; NEXT I
NEXT PAUSE
PRINT                                                ! => 43214321
READ (1,KEY="2",POSITION=-1)A$; READ (1)A$; PRINT A$   ! => 1
READ (1,KEY="2",POSITION=-2)A$; READ (1,END=OVER)A$; PRINT "not there"
OVER: PRINT "over"                                   ! => over

! Rows without an order have a next row, but none before them.
CLOSE (1); OPEN (1)"[odb]test;days"
READ (1,POSITION=3)A$; PRINT A$,; READ (1)A$; PRINT A$   ! => 14
CLOSE (1); OPEN (1)"[odb]test;days"; READ (1,POSITION=-1,ERR=NONE)A$
NONE: PRINT ERR                                      ! =>  13
