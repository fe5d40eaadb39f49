! Writes the stock to a spreadsheet with totals, by a component in Python: spreadsheet.py in the folder of this program.
! Run it in the folder of the stock (see sell.bas). In a window, a calendar first asks for the date in the heading:
!
!     $V/run $V/examples/sales/report.bas
!     VLTTERM=window $V/run $V/examples/sales/report.bas

DAY$=DTE(0:"%Yz-%Mz-%Dz")
DEF OBJECT CALENDAR,@(4,4,50,14),"QCalendarWidget",ERR=NO_WINDOW
PRINT @(4,2),"Choose a date: double-click it, or press Enter for the selected one.",
CALENDAR'gridVisible=1
ON EVENT "activated" FROM CALENDAR PREINPUT 500
INPUT @(4,19),*
DAY$=CALENDAR'selectedDate$
DROP OBJECT CALENDAR
NO_WINDOW:

FOLDER$=MID(PGN,1,POS("/"=PGN,-1))
DEF OBJECT SHEETS,"[register]"+FOLDER$+"spreadsheet.py;org.example.Spreadsheet"
SHEET=SHEETS'New
DEF OBJECT ROW,"*VARARRAY"
ROW'CreateVector("Stock on "+DAY$); SHEET'Append(*ROW)
ROW'CreateVector("Article","In stock","Sold","Remark"); SHEET'Append(*ROW)
OPEN (1)"stock"
FOR ARTICLE=0 TO 9
READ (1)NAME$,IN_STOCK,SOLD,REMARK$
ROW'CreateVector(NAME$,IN_STOCK,SOLD,REMARK$); SHEET'Append(*ROW)
NEXT ARTICLE
ROW'CreateVector("Total","=SUM(B3:B12)","=SUM(C3:C12)"); SHEET'Append(*ROW)
SHEET'Width("A",20)
SHEET'Save(REPLACE(CURRENT_DIR,PATH_MARK,"/")+"/stock.xlsx")
PRINT "stock.xlsx has the stock on ",DAY$
