! Sales over a counter, with as many counters as you like on the same files. These are in the current
! folder; $V is the folder of this repository:
!
!     $V/run $V/examples/sales/stock.bas
!     $V/run $V/examples/sales/sell.bas -ARG 500 & $V/run $V/examples/sales/sell.bas -ARG 500; wait
!     $V/run $V/examples/sales/audit.bas
!
! "stock" is an indexed file: article 7 is its record 7. "sales" is a text file with a line for each
! article sold. An order is put together in a file in memory. What may be done to the stock isn't said
! here, but in a program of its own that every change goes through: rules.bas.

RANDOMIZE 1                          ! the same orders each time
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

! An article that the order has already gets no second line.
ORDER:
KEY$=STR(ARTICLE:"000"),BEFORE=0
EXTRACT (3,KEY=KEY$,DOM=*PROCEED)*,BEFORE
WRITE (3,KEY=KEY$)ARTICLE,BEFORE+PIECES
RETURN

! EXTRACT keeps the article from all other counters until it is written again.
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
