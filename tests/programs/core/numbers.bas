! Calculating, rounding and printing numbers.
! unreadable lines: numbers have no 200 places
PRINT 1/8                            ! =>  0.13
PRINT 1/3*3                          ! =>  0.99
A=1.239; PRINT A; PRINT 1.239        ! =>  1.24
                                     ! =>  1.239
PRINT -2^2,2^3^2,10-4-3              ! =>  4 64 3
PRINT 0.1+0.2=0.3                    ! =>  1
PRINT 1 OR 1 AND 0                   ! =>  0
A%=2.7; PRINT A%; A%=-7.9; PRINT A%  ! =>  2
                                     ! => -7
X=5; PRINT X++; PRINT X              ! =>  5
                                     ! =>  6
PRECISION -1; PRINT 1/3              ! =>  0.3333333333333333333
PRINT 1E-128,1E+127/1E126            ! =>  0 10
SETERR LARGE
PRINT 1E200; PRINT "no"
LARGE: PRINT ERR                     ! =>  40
SET_PARAM 'FI'; PRINT 123:"##"       ! => 123
PRINT 123:"##",ERR=WIDE; PRINT "no"
WIDE: PRINT ERR                      ! =>  43
