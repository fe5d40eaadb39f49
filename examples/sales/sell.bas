! Sells articles from one stock at several counters at once. $V is the folder of Varlenta, and the files are created in
! the current folder:
!
!     $V/run $V/examples/sales/stock.bas
!     $V/run $V/examples/sales/sell.bas -ARG 500 & $V/run $V/examples/sales/sell.bas -ARG 500; wait
!     $V/run $V/examples/sales/audit.bas
!
! "stock" is an indexed file, in which article 7 is record 7. "sales" is a text file with a line for each article sold.
! A file in memory collects the articles of an order. rules.bas runs before every change of the stock.

RANDOMIZE 1                          ! the same orders in each run
OPEN (1)"stock"
SET_CHANNEL (1)PROGRAM MID(PGN,1,POS("/"=PGN,-1))+"rules.bas"

FOR :NUM(ARG(1))
OPEN (3)"*MEMORY*"
FOR :1+RND(4)
ARTICLE=RND(10),PIECES=1+RND(5)
GOSUB ORDER
NEXT
SELECT ARTICLE,PIECES FROM 3 BEGIN ""
GOSUB SELL
NEXT RECORD
CLOSE (3)
NEXT
END

! Adds an article to the order, or more pieces if the order has it already.
ORDER:
KEY$=STR(ARTICLE:"000"),BEFORE=0
EXTRACT (3,KEY=KEY$,DOM=*PROCEED)*,BEFORE
WRITE (3,KEY=KEY$)ARTICLE,BEFORE+PIECES
RETURN

! EXTRACT locks the article, so other counters wait until WRITE has changed it. If it is sold out, READ unlocks it.
SELL:
EXTRACT (1,IND=ARTICLE,RETRY=60)NAME$,IN_STOCK,SOLD
WRITE (1,ERR=SOLD_OUT)NAME$,IN_STOCK-PIECES,SOLD+PIECES
OPEN LOCK (2,RETRY=60)"sales"
PRINT (2)ARTICLE:"000",PIECES:" #0 ",NAME$
CLOSE (2)
RETURN
SOLD_OUT:
IF ERR<>41 THEN EXIT ERR
READ (1,IND=ARTICLE)*
RETURN
