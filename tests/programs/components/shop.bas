! The examples in examples/sales: a script sells from the stock while a counter does, and a spreadsheet shows it.
! bus
SHELL WAIT "$VLT_BUILD/vltwin $VLT_ROOT/examples/sales/stock.bas </dev/null"
SHELL WAIT "$VLT_BUILD/vltcom -RegServerPerUser >registered"
SHELL "($VLT_BUILD/vltwin $VLT_ROOT/examples/sales/sell.bas -ARG 200 </dev/null; touch sold) &"
FOR ARTICLE=1 TO 3; SHELL WAIT "$VLT_ROOT/examples/sales/web_order.py "+STR(ARTICLE)+" 2"; NEXT ARTICLE
! A sale that rules.bas refuses isn't made.
SHELL WAIT "$VLT_ROOT/examples/sales/web_order.py 1 5000 2>&1" ! => Not sold: <Execute Error: 41>
SELLING: WAIT .1; OPEN (1,ERR=SELLING)"sold"; CLOSE (1)
SHELL WAIT "$VLT_BUILD/vltwin $VLT_ROOT/examples/sales/audit.bas </dev/null >audit"
SHELL WAIT "grep -c -e Lost -e Damaged -e Against audit; grep -c sold audit"
! => 0
! => 10
SHELL WAIT "$VLT_BUILD/vltwin $VLT_ROOT/examples/sales/report.bas </dev/null | cut -c1-28" ! => stock.xlsx has the stock on
DEF OBJECT X,"org.example.Spreadsheet"; B=X'Open(REPLACE(CURRENT_DIR,PATH_MARK,"/")+"/stock.xlsx")
PRINT B'Cell$("A4")," ",B'Cell("B4")+B'Cell("C4")," ",B'Cell$("C13") ! => Article 1  1000 =SUM(C3:C12)
END
