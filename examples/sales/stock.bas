! Creates "stock" with 1,000 pieces of each article, and an empty "sales". sell.bas shows how to run it.

INDEXED "stock",10,40
OPEN (1)"stock"
FOR ARTICLE=0 TO 9
WRITE (1)"Article "+STR(ARTICLE),1000,0
NEXT ARTICLE
CLOSE (1)
SERIAL "sales"
