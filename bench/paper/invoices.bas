! Prints 100 invoices with 40 lines each: ARG(1) is the name to open, ARG(2) the file of the logo, or - for none.
LOGO$=""; IF ARG(2)<>"-" THEN LOGO$='PICTURE'(900,0,1200,200,ARG(2),6)
OPEN (1)ARG(1)
FOR NUMBER=1 TO 100
  PRINT (1)LOGO$,"Invoice ",STR(NUMBER)
  FOR ROW=1 TO 40; PRINT (1)ROW:"00","  Article ",MOD(ROW*NUMBER,997):"000",ROW*1.25:"###,###,##0.00"; NEXT ROW
  PRINT (1)'FF',
NEXT NUMBER
CLOSE (1)
