! A program that starts another one ends with that one.
SET_PARAM 'QS'
START "second"
PRINT "never"
! => second
