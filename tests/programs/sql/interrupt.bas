! Ctrl+C cancels a long-running SQL statement, and the program continues.
! databases: sqlite postgresql mariadb
OPEN (1)"[odb]test;;"; SETESC CTRLC
SHELL "sleep 0.3; kill -INT "+STR(SYSTEM_INFO(89))
T$="(select 1 as n union all select 2 union all select 3 union all select 4 union all select 5) "
F$=""; FOR I=65 TO 80; F$=F$+","+T$+CHR(I); NEXT I
WRITE RECORD (1)"select count(*) from "+MID(F$,2)+" where A.n+P.n>2"
PRINT "not reached"
CTRLC: PRINT "interrupted"                       ! => interrupted

! The same while rows are being read
SETESC ROWS; SHELL "sleep 0.3; kill -INT "+STR(SYSTEM_INFO(89))
WRITE RECORD (1)"select A.n,P.n*2 from "+MID(F$,2)
PRINT "not reached"
ROWS: PRINT "interrupted"                        ! => interrupted
