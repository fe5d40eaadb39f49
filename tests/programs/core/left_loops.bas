! GOTO leaves loops open. The end of an outer loop closes them, and the outer loop continues.
I=0
WHILE I<3
I++; J=0
WHILE J<4
J++; IF J=2 THEN GOTO FOUND
WEND
FOUND: PRINT I,J,";",
WEND
PRINT                                ! =>  1 2; 2 2; 3 2;
I=0
REPEAT; I++; J=0
REPEAT; J++; IF J=2 THEN GOTO REPEATED
UNTIL J=4
REPEATED: PRINT I,J,";",
UNTIL I=3; PRINT                     ! =>  1 2; 2 2; 3 2;
FOR I=1 TO 3
FOR J=1 TO 4
IF J=2 THEN GOTO COUNTED
NEXT
COUNTED: PRINT I,J,";",
NEXT
PRINT                                ! =>  1 2; 2 2; 3 2;

! An item is missing: its order is skipped, and the others follow.
OPEN (1)"*memory*"; OPEN (2)"*memory*"; OPEN (3)"*memory*"
FOR I=1 TO 3; WRITE (1,KEY=STR(I))I; WRITE (2,KEY=STR(I))"item"+STR(I); NEXT I
WRITE (3,KEY="item1")5; WRITE (3,KEY="item3")7
SELECT ORDER FROM 1 BEGIN ""
SUM=0
SELECT ITEM$ FROM 2 BEGIN ""
IF NUM(MID(ITEM$,5))>ORDER THEN GOTO ADDED
READ (3,KEY=ITEM$,DOM=MISSING)PRICE
SUM+=PRICE
NEXT RECORD
ADDED: PRINT ORDER,SUM,";",
GOTO *PROCEED
MISSING: IF ORDER>1 THEN PRINT ORDER," lacks ",ITEM$,";",
NEXT RECORD
PRINT                                ! =>  1 5; 2 lacks item2; 3 lacks item2;

! A SWITCH that GOTO has left doesn't affect the end of the loop around it.
SELECT ORDER FROM 1 BEGIN ""
SWITCH ORDER
CASE 2
GOTO AFTER_TWO
DEFAULT
PRINT ORDER,
END_SWITCH
AFTER_TWO: NEXT RECORD
PRINT                                ! =>  1 3

! Inside another loop or a subroutine, the end has no loop that it may close.
SETERR OTHER_KIND
I=0
WHILE I<2
I++
FOR J=1 TO 2
WHILE 1
GOTO OUT
WEND
NEXT J
OUT:
WEND
PRINT "left"
END
OTHER_KIND: PRINT ERR; END           ! =>  27
