! A called program changes the decimal separator for all programs, but rounding only for itself.
CALL "german" ! =>  1.239
X=1234.567; PRINT STR(X:"#,##0.00"),X/0 ! => 1.234,57 0
SET_PARAM 'XF'; X=1.239; PRINT X,PARAMETER('RN') ! =>  1.24 1
! The list of all parameters can be set again, also those that have no value yet.
P$=PARAMETERS; SET_PARAM 'DP'=46,'QS'; EXECUTE "SET_PARAM "+P$; PRINT P$=PARAMETERS ! =>  1
END
