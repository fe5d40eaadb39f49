! SELECT ends after the last record of its range, in the order of each key.
KEYED "K",["MAIN":1:1:4]+[2:1:3],["DOWN":2:1:3:"D"],["NAME":3:1:5:"C"]
OPEN (1,IOL=LAYOUT)"K"
A$="AA",N$="001",T$="one"; WRITE (1)
A$="AA",N$="002",T$="Two"; WRITE (1)
A$="AB",N$="003",T$="three"; WRITE (1)
A$="B",N$="004",T$="FOUR"; WRITE (1)

! An END without the last segments of a key includes all records with the given segments.
SELECT * FROM 1 BEGIN "AA" END "AB"
PRINT N$," ",
NEXT RECORD
SELECT * FROM 1 BEGIN "AA":"002" END "AA":"002"
PRINT N$,
NEXT RECORD
PRINT                                ! => 001 002 003 002
SELECT * FROM 1,KNO="DOWN" BEGIN "003" END "002"
PRINT N$," ",
NEXT RECORD
SELECT # K$ FROM 1,KNO="NAME" BEGIN "" END "three"
PRINT K$," ",
NEXT RECORD
PRINT                                ! => 003 002 FOUR ONE THREE

! A * skips a field, as in READ.
SELECT *,*,T$ FROM 1 BEGIN "B"
PRINT T$                             ! => FOUR
NEXT RECORD

! If the range has no records, the loop is skipped with all loops in it.
SELECT A$ FROM "K" BEGIN "X"
FOR I=1 TO 2
SELECT * FROM 1; PRINT "never"; NEXT RECORD
NEXT I
NEXT RECORD
PRINT HEX(OPEN_CHANNELS)             ! => 00000001
END
LAYOUT: IOLIST A$,N$,T$
