! Listings in another BASIC print the same here after examples/port.pl has ported them.
PORT$="perl $VLT_ROOT/examples/port.pl $VLT_ROOT/tests/programs/core/other_basic/"
SHELL WAIT PORT$+"listing >new.bas"
CALL "new.bas"
! => SUM 12 X 5 BOB, HILL IS 9 LONG
! => A 5           Ann LeeB
! => -3 -25  2 ee 12  2  3
! => OR
! => K 0
! => ONE
! => TWO
! => K 3
! =>  5 ...    -$7.25X
! =>  2  2  0 T    .

! Numbers, and small differences in how a line is written
SHELL WAIT PORT$+"numbers >new.bas"
CALL "new.bas"
! => DICE 6  0
! =>  5621.86  0.0123457 -66.6667  5  0.666667
! =>  7 B
! => AFTER WEEK 12               X
! =>     BELL 5
! =>  1  2  3 JOINED
! => AAADD--
! => BOTH 3  4
! =>  7 SEVEN
! => -1  0 -1
! => -1 -1
! =>  1             2             3             4             5
! =>  6             7
! =>  1.66667
! => NOT XOR

! Loops that aren't nested
SHELL WAIT PORT$+"loop >new.bas"
CALL "new.bas"; PRINT                 ! =>  1  3
SHELL WAIT PORT$+"loops >new.bas"
CALL "new.bas"
! => A 1
! => A 2
! => OUT 3
! => UP 1
! => UP 2
! => DOWN 8
! => DOWN 5
! => DOWN 2
! => IF 1
! => IF 2
! => ON 2
! => SUBM 1
! => SUBSUBM 2
! => SUBEND

! A loop without a free line number is reported.
SHELL WAIT "printf '1 FOR I=1 TO 2:PRINT I\n2 IF I=1 THEN NEXT I\n' | perl $VLT_ROOT/examples/port.pl 2>&1 >new.bas"
! => 1: no line number is free after it, where NEXT I has to lead
