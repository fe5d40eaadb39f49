! Rows with duplicate keys are all read, wherever a page ends and whatever the program does meanwhile.
! databases: sqlite postgresql mariadb mysql ado
D$=ENV("TEST_TABLES"); OPEN (9)D$+";"
WRITE RECORD (9)"create table sold(cust varchar(5), art varchar(5), qty integer)"
WRITE RECORD (9)"create table notes(n integer)"; OPEN (8)D$+"notes"
FOR I=1 TO 40
WRITE RECORD (9)"insert into sold values('C"+STR(MOD(I,3))+"','A"+STR(MOD(I,2))+"',"+STR(I)+")"
NEXT I
OPEN (1)D$+"sold;KEY=cust;KEY=art"

! All rows, all rows with changes of another table, and those after a key
FOR K=0 TO 1
GOSUB NONE; SELECT C$,A$,Q FROM 1,KNO=K BEGIN ""
GOSUB COUNT
NEXT RECORD
PRINT N,S,; GOSUB NONE; SELECT C$,A$,Q FROM 1,KNO=K BEGIN ""
GOSUB COUNT; WRITE (8)1; IF N>99 THEN BREAK
NEXT RECORD
PRINT N,S,; GOSUB NONE; READ (1,KEY=KEC(1,KNO=K),KNO=K)C$,A$,Q
WHILE N<99; GOSUB COUNT; READ (1,END=*BREAK)C$,A$,Q; WEND
PRINT N,S
NEXT K
! =>  40 820 40 820 13 260
! =>  40 820 40 820 20 400

! Rows that can't be removed because others have the same key, and locked rows
GOSUB NONE; SELECT C$,A$,Q FROM 1,KNO=0 BEGIN ""
GOSUB COUNT; REMOVE (1,ERR=*PROCEED); IF N>99 THEN BREAK
NEXT RECORD
PRINT N,S,; GOSUB NONE; READ (1,KEY="C1",KNO=0)C$,A$,Q
WHILE N<99; GOSUB COUNT; EXTRACT (1,END=*BREAK)C$,A$,Q; READ (1)C$,A$,R; IF R<>Q THEN PRINT "another one"
WEND
PRINT N,S  ! =>  40 820 27 547

! A key always returns the first of its rows, also if another one is next; EXTRACT locks the current one.
READ (1,KEY="A1",KNO=1)C$,A$,Q; READ (1)C$,A$,R; READ (1,KEY="A1")C$,A$,S; PRINT S=Q,S<>R  ! =>  1 1
READ (1,KEY="C1",KNO=0)C$,A$,Q; READ (1)C$,A$,Q; EXTRACT (1,KEY="C1")C$,A$,R; PRINT Q=R    ! =>  1

! Values that only some databases treat as equal
WRITE RECORD (9)"create table names(name varchar(9), n integer)"; OPEN (2)D$+"names;KEY=name"
FOR I=1 TO 12; WRITE RECORD (9)"insert into names values('"+MID("AnnANNann",MOD(I,3)*3+1,3)+"',"+STR(I)+")"; NEXT I
GOSUB NONE; SELECT C$,Q FROM 2 BEGIN ""
GOSUB COUNT; WRITE (8)1; IF N>99 THEN BREAK
NEXT RECORD
PRINT N,S  ! =>  12 78
END
NONE: N=0; S=0; RETURN
COUNT: N=N+1; S=S+Q; RETURN
