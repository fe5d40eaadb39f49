! A statement waits for a busy record itself. If it has called a program, it isn't retried as a whole: the program's
! work would be done twice.
SET_PARAM 'WT'=1
DEF CLASS "Clerk"
METHOD Book() BOOK
END_DEF
KEYED "stock",5,0,50; OPEN (1)"stock"; OPEN (2)"stock"; WRITE (1,KEY="a")"Ann"; WRITE (1,KEY="b")"Bob"
EXTRACT (1,KEY="a")A$
CALL "order",ERR=CALLED
CALLED: PRINT ERR,%ORDERS                        ! =>  0 1
EXECUTE "%ORDERS=%ORDERS+1; READ (2,KEY=""a"")A$",ERR=EXECUTED
EXECUTED: PRINT ERR,%ORDERS                      ! =>  0 2
CALL "refuses",ERR=REFUSED
REFUSED: PRINT ERR,%ORDERS                       ! =>  0 3
H=NEW("Clerk"); SETERR NOTBOOKED; N=H'Book()
NOTBOOKED: SETERR 0; PRINT ERR,%ORDERS           ! =>  0 4
SERIAL "names"; OPEN LOCK (3)"names"; PRINT (3)"first"; PRINT (3)"second"; CLOSE (3); OPEN (3)"names"
DIM X[9]; READ (3,ERR=LEFT)A$,X[FNTOTAL]
LEFT: READ (3)A$; PRINT ERR,%ORDERS,A$           ! =>  0 5second

! A statement that opens several files continues with the one that was busy.
SERIAL "first"; SERIAL "second"; GOSUB HOLD
OPEN (4)"first",(5)"second"; PRINT "both open"   ! => both open
CLOSE (4),(5); GOSUB HOLD
ERASE "first","second"; PRINT "both gone"        ! => both gone
! Another process is saving a program at the moment.
SERIAL "second"; OPEN LOCK (4)"second"; WRITE (4)"%ORDERS=%ORDERS+1"; CLOSE (4); GOSUB HOLD
CALL "second"; PRINT %ORDERS                     ! =>  6
GOSUB HOLD; RENAME "second" TO "third"; CALL "third"; PRINT %ORDERS ! =>  7
END
HOLD: SHELL """$VLT_BUILD/vltwin"" holder"
NOTYET: WAIT 0.02; OPEN (9,ERR=NOTYET)"held"; CLOSE (9); ERASE "held"; RETURN
BOOK: CALL "order"; RETURN 1
DEF FNTOTAL
%ORDERS=%ORDERS+1; READ (2,KEY="a")A$
RETURN 1
END_DEF
