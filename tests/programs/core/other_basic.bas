! A listing of another BASIC prints the same here, once examples/port.pl has ported it.
SHELL WAIT "perl $VLT_ROOT/examples/port.pl $VLT_ROOT/tests/programs/core/other_basic/listing >new.bas"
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
