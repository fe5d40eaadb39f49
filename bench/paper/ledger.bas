! Prints a ledger with 60 lines on each page: ARG(1) is the name to open, ARG(2) the number of pages, ARG(3) the 'HP'
! parameter.
TO$=ARG(1); PAGES=NUM(ARG(2)); SET_PARAM 'HP'=NUM(ARG(3))
OPEN (1)TO$
PRECISION 2
FOR PAGE=1 TO PAGES
  FOR LINE=1 TO 60
    ROW=PAGE*60+LINE
    PRINT (1)ROW:"00000000","  Account ",MOD(ROW,997):"000",ROW*1.25:"###,###,##0.00",ROW*0.75:"###,###,##0.00"
  NEXT LINE
  PRINT (1)'FF',
NEXT PAGE
CLOSE (1)
