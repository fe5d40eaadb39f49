! exit: 1
! input: x
! input: 12,50
! input: 1,234.5
! input: 12,34,567
! input: 1,2,3
! input: abc
! Input from a script: the next output follows the question on the same line and counts its columns from there. Digits
! keep their place value, and at the end of the input, a program isn't asked again and again.
INPUT "Which? ",A$; PRINT "Engine",@(15),"400.19"    ! => Which? Engine         400.19
FOR I=1 TO 3
INPUT N; PRINT N
NEXT I
! =>  12.5
! =>  1234.5
! =>  1234567
SHELL WAIT "echo 7 | $VLT_BUILD/vltwin slips 2>&1; echo" ! => 1
! The output of a batch job contains no hints for programmers.
N=7; INPUT N,ERR=*NEXT
PRINT N                                              ! =>  7
CALL "asks",ERR=*NEXT
ASK:
INPUT "Fee: ",FEE,ERR=ASK                            ! => Fee: Fee: Fee:
