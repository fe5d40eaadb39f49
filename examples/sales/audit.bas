! Checks that no sale is lost or damaged, by comparing "stock" with "sales". sell.bas shows how to run it.

DIM SOLD[0:9]
OPEN (2)"sales"
SALE:
READ (2,END=COUNTED)LINE$
ARTICLE=NUM(LINE$(1,3)),SOLD[ARTICLE]+=NUM(LINE$(4,3))
IF LINE$(8)<>"Article "+STR(ARTICLE) THEN PRINT "Damaged line: ",LINE$
GOTO SALE

COUNTED:
OPEN (1)"stock"
FOR ARTICLE=0 TO 9
READ (1)NAME$,IN_STOCK,SOLD,REMARK$
IF SOLD<>SOLD[ARTICLE] OR IN_STOCK+SOLD<>1000 THEN PRINT "Lost sales: ",NAME$
IF (REMARK$="reorder")<>(IN_STOCK<100) THEN PRINT "Against the rules: ",NAME$
PRINT NAME$,IN_STOCK," in stock,",SOLD," sold"
NEXT ARTICLE
