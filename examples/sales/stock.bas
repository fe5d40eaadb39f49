! Makes the files for sell.bas: "stock" with a thousand pieces of each article, and an empty "sales".

INDEXED "stock",10,40
OPEN (1)"stock"
FOR ARTICLE=0 TO 9
WRITE (1)"Article "+STR(ARTICLE),1000,0
NEXT ARTICLE
CLOSE (1)
SERIAL "sales"
