! not elsewhere: people cannot type what a script may send
! Masked input from a script: Enter alone changes nothing, a line is one complete
! entry, and input that doesn't fit the mask leaves the variable unchanged.
! input:
! input: 12.5-
! input: 1.5
! input:
! input:
! input:
! input:
! input:
! input: 1234,5
! input: 1.234,5
! input:
! input: 12,50
! input: 12345
! input: -3
! input: 31-12
! input: 3x12
! input: 3
PRECISION 6
N=-1234.5; INPUT EDIT N:"#,##0.00-"; PRINT N   ! => -1234.5
INPUT N:"#,##0.00-"; PRINT N                   ! => -12.5
INPUT N:"0.00"; PRINT N                        ! =>  1.5
N=7.25; INPUT EDIT N:"00.00"; PRINT N          ! =>  7.25
N=-5; INPUT EDIT N:"(#,##0.00)"; PRINT N       ! => -5
N=1.95583; INPUT EDIT N:"#0.00"; PRINT N       ! =>  1.95583
A$="AB-12"; INPUT EDIT A$:"#####"; PRINT A$    ! => AB-12
INPUT N:"#0.00"; PRINT N                       ! =>  0
SET_PARAM 'DP'=44,'TH'=46
INPUT N:"#,##0.00"; PRINT N                    ! =>  1234.5
SET_PARAM '!D'
INPUT N:"#,##0.00"; PRINT N                    ! =>  1234,5
INPUT EDIT N:"#,##0.00"; PRINT N               ! =>  1234,5
SET_PARAM 'TH'=44
INPUT N:"#0.00"; PRINT N                       ! =>  12,5
SETERR *PROCEED
INPUT N:"##0"; PRINT ERR,N                     ! =>  26 12,5
INPUT N:"##0"; PRINT ERR,N                     ! =>  26 12,5
INPUT A$:"00-00"; PRINT A$                     ! => 3112
INPUT A$:"00-00"; PRINT ERR," ",A$             ! =>  26 3112
INPUT EDIT N:"##0":(1 TO 5); PRINT N           ! =>  3
PREINPUT "45-67"; INPUT A$:"00-00"; PRINT A$   ! => 4567
PREINPUT "1E+999"; INPUT N:"##0"; PRINT ERR,N  ! =>  26 3
