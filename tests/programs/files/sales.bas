! examples/sales: two processes sell the whole stock, and no sale is lost or damaged.
EXAMPLE$=MID(PGN,1,POS("/tests/"=PGN))+"examples/sales/"
SELL$="$VLT_BUILD/vltwin "+EXAMPLE$+"sell.bas -ARG 2000"
CALL EXAMPLE$+"stock.bas"
SHELL WAIT SELL$+" & "+SELL$+"; wait"
CALL EXAMPLE$+"audit.bas"
! => Article 0 0 in stock, 1000 sold
! => Article 1 0 in stock, 1000 sold
! => Article 2 0 in stock, 1000 sold
! => Article 3 0 in stock, 1000 sold
! => Article 4 0 in stock, 1000 sold
! => Article 5 0 in stock, 1000 sold
! => Article 6 0 in stock, 1000 sold
! => Article 7 0 in stock, 1000 sold
! => Article 8 0 in stock, 1000 sold
! => Article 9 0 in stock, 1000 sold
