! After START, the first program doesn't continue when the new one ends.
SET_PARAM 'QS'
START "second"
PRINT "never"
! => second
