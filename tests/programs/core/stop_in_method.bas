! not elsewhere: whoever sits there sees the line at which it stops
! exit: 1
! ESCAPE without a user ends the program, also in a method: the caller doesn't continue without the method's value.
DEF CLASS "C"
METHOD M(N) M1
END_DEF
H=NEW("C"); PRINT "before"           ! => before
X=H'M(2); PRINT "went on with",X
END
M1: ENTER N; ESCAPE
RETURN N*2
