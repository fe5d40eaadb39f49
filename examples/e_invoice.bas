! Books an electronic invoice and writes one for your customer: ./run examples/e_invoice.bas -ARG received.xml
! Without -ARG it reads e_invoice.xml in the folder of this program. It accepts invoices and credit notes in both
! formats of EN 16931, UBL and CII. To extract an invoice from a PDF file: pdfdetach -saveall received.pdf (package
! poppler-utils)

! Change these lines: your VAT rates (standard, reduced), your company with its bank account, and the customer.
DIM VAT[1]; VAT[0]=19,VAT[1]=7
OUR_NAME$="Hill Furniture Ltd",OUR_VAT_NUMBER$="DE123456789",OUR_ACCOUNT$="DE79000000001234567890"
OUR_STREET$="High Street 1",OUR_CITY$="Hamburg",OUR_ZIP$="20095",OUR_COUNTRY$="DE"
BUYER_NAME$="Lakeside Hotel Ltd"
BUYER_STREET$="Lake Road 7",BUYER_CITY$="Kiel",BUYER_ZIP$="24103",BUYER_COUNTRY$="DE"
DAYS_TO_PAY=30

PRECISION 10                                   ! for prices: with fewer decimals, quantity * price isn't the amount
DIM NET[1],LINES[1]; POINT$=MID(STR(1.5),2,1)
FILE$=MID(PGN,1,LEN(PGN)-LEN("e_invoice.bas"))+"e_invoice.xml"; FILE$=ARG(1,ERR=*NEXT)
DEF OBJECT X,"*XML"
IF X'OPEN(FILE$,"")<>1 THEN PRINT MSG(-1); END
ROOT$=X'READ_ELEMENT$(2); ROOT$=MID(ROOT$,POS(":"=ROOT$)+1)
SWITCH ROOT$
CASE "Invoice"; LINE_NAME$="InvoiceLine"; BREAK
CASE "CreditNote"; LINE_NAME$="CreditNoteLine"; BREAK
CASE "CrossIndustryInvoice"; LINE_NAME$="IncludedSupplyChainTradeLineItem"; BREAK
DEFAULT; PRINT "This is not an invoice, but a document of the type "+ROOT$; END
END_SWITCH

! Each value has a different path in UBL and in CII.
S$="AccountingSupplierParty/Party/",T$="SupplyChainTradeTransaction/ApplicableHeaderTrade"
SUPPLIER$=FNVALUE$(S$+"PartyLegalEntity/RegistrationName|"+S$+"PartyName/Name|"+T$+"Agreement/SellerTradeParty/Name")
NUMBER$=FNVALUE$("ID|ExchangedDocument/ID")
CURRENCY$=FNVALUE$("DocumentCurrencyCode|"+T$+"Settlement/InvoiceCurrencyCode")
IF SUPPLIER$="" OR NUMBER$="" OR CURRENCY$="" THEN PRINT "The invoice has no seller, number or currency"; END
DATE$=FNVALUE$("IssueDate|ExchangedDocument/IssueDateTime/DateTimeString")
IF LEN(DATE$)=8 THEN DATE$=DATE$(1,4)+"-"+DATE$(5,2)+"-"+DATE$(7)

! A credit note has positive amounts, but reduces the purchases. In CII it has the type 381, 261 (self-billed), 262 (for
! several invoices) or 396 (factored).
KIND$="Invoice",SIGN=1
TYPE$=" "+FNVALUE$("ExchangedDocument/TypeCode")+" "
IF ROOT$="CreditNote" OR POS(TYPE$=" 381 261 262 396 ")>0 THEN KIND$="Credit note",SIGN=-1
PRINT KIND$+" "+NUMBER$+" of "+DATE$+" from "+SUPPLIER$

OK=FNCHILD("SupplyChainTradeTransaction")      ! in CII the lines are one level deeper
IF FNCHILD(LINE_NAME$)=0 THEN PRINT "The invoice has no lines"; END

! Writes a record for each line. Its key consists of the supplier, the invoice number and the line number. A record has
! room for 900 characters of the item's text. Allowances and charges for the whole invoice aren't booked.
KEYED "purchases",100,0,-1000,ERR=*NEXT
OPEN (1)"purchases"
REPEAT
GOSUB READ_LINE
PRINT MID(ITEM$,1,35),@(36),AMOUNT:"###,###,###,##0.00-"
TOTAL=TOTAL+AMOUNT,NET[R]=NET[R]+SALE,LINES[R]=LINES[R]+1
WRITE (1,KEY=MID(SUPPLIER$,1,50)+"/"+NUMBER$+"/"+LINE$)MID(ITEM$,1,900),AMOUNT,CURRENCY$
UNTIL FNSIBLING(LINE_NAME$)=0
PRINT "Total",@(36),TOTAL:"###,###,###,##0.00-"

! The new invoice follows EN 16931. Public authorities may require more, such as XRechnung in Germany. The name of its
! file contains the name of the received one, because other users may write invoices in the same folder. Its first line
! sets the encoding, UTF-8.
OUT$="outgoing-"+MID(FILE$,POS("/"=FILE$,-1)+1)
DEF OBJECT Y,"*XML"
U$="urn:oasis:names:specification:ubl:schema:xsd:"
SERIAL OUT$,ERR=*NEXT
OPEN PURGE (2)OUT$
PRINT (2)"<?xml version='1.0' encoding='UTF-8'?>"
PRINT (2)"<Invoice xmlns='"+U$+"Invoice-2' xmlns:cac='"+U$+"CommonAggregateComponents-2'",
PRINT (2)" xmlns:cbc='"+U$+"CommonBasicComponents-2'/>"
CLOSE (2)
IF Y'OPEN(OUT$,"")<>1 THEN PRINT MSG(-1); END

OK=FNPUT("CustomizationID","urn:cen.eu:en16931:2017")
OK=FNPUT("ID","A-"+NUMBER$)
OK=FNPUT("IssueDate",DTE(0:"%Y-%Mz-%Dz"))
OK=FNPUT("DueDate",DTE(JUL(0,0,0)+DAYS_TO_PAY:"%Y-%Mz-%Dz"))
OK=FNPUT("InvoiceTypeCode","380")
OK=FNPUT("DocumentCurrencyCode",CURRENCY$)
S$="AccountingSupplierParty/Party/"
OK=FNPUT(S$+"PostalAddress/StreetName",OUR_STREET$)
OK=FNPUT(S$+"PostalAddress/CityName",OUR_CITY$)
OK=FNPUT(S$+"PostalAddress/PostalZone",OUR_ZIP$)
OK=FNPUT(S$+"PostalAddress/Country/IdentificationCode",OUR_COUNTRY$)
OK=FNPUT(S$+"PartyTaxScheme/CompanyID",OUR_VAT_NUMBER$)
OK=FNPUT(S$+"PartyTaxScheme/TaxScheme/ID","VAT")
OK=FNPUT(S$+"PartyLegalEntity/RegistrationName",OUR_NAME$)
S$="AccountingCustomerParty/Party/"
OK=FNPUT(S$+"PostalAddress/StreetName",BUYER_STREET$)
OK=FNPUT(S$+"PostalAddress/CityName",BUYER_CITY$)
OK=FNPUT(S$+"PostalAddress/PostalZone",BUYER_ZIP$)
OK=FNPUT(S$+"PostalAddress/Country/IdentificationCode",BUYER_COUNTRY$)
OK=FNPUT(S$+"PartyLegalEntity/RegistrationName",BUYER_NAME$)
OK=FNPUT("Delivery/ActualDeliveryDate",DTE(0:"%Y-%Mz-%Dz"))
OK=FNPUT("PaymentMeans/PaymentMeansCode","30") ! credit transfer
OK=FNPUT("PaymentMeans/PayeeFinancialAccount/ID",OUR_ACCOUNT$)

TAX=ROUND(NET[0]*VAT[0]/100,2)+ROUND(NET[1]*VAT[1]/100,2),NET=NET[0]+NET[1]
OK=FNPUT("TaxTotal/TaxAmount",STR(TAX))
FOR R=0 TO 1
IF LINES[R]=0 THEN CONTINUE
OK=FNPUT("TaxTotal/TaxSubtotal","")
OK=FNPUT("TaxTotal/TaxSubtotal/TaxableAmount",STR(NET[R]))
OK=FNPUT("TaxTotal/TaxSubtotal/TaxAmount",STR(ROUND(NET[R]*VAT[R]/100,2)))
OK=FNPUT_RATE("TaxTotal/TaxSubtotal/TaxCategory/")
NEXT R
OK=FNPUT("LegalMonetaryTotal/LineExtensionAmount",STR(NET))
OK=FNPUT("LegalMonetaryTotal/TaxExclusiveAmount",STR(NET))
OK=FNPUT("LegalMonetaryTotal/TaxInclusiveAmount",STR(NET+TAX))
OK=FNPUT("LegalMonetaryTotal/PayableAmount",STR(NET+TAX))

X'SET_ELEMENT("","",2,1,0); OK=FNCHILD(LINE_NAME$)
REPEAT
GOSUB READ_LINE
OK=FNPUT("InvoiceLine","")
OK=FNPUT("InvoiceLine/ID",LINE$)
OK=FNPUT("InvoiceLine/InvoicedQuantity",STR(QUANTITY))
OK=FNPUT("InvoiceLine/LineExtensionAmount",STR(SALE))
OK=FNPUT("InvoiceLine/Item/Name",ITEM$)
OK=FNPUT_RATE("InvoiceLine/Item/ClassifiedTaxCategory/")
OK=FNPUT("InvoiceLine/Price/PriceAmount",STR(SALE/QUANTITY))
UNTIL FNSIBLING(LINE_NAME$)=0
IF FAULT$="" AND Y'CLOSE()<>1 THEN FAULT$=MSG(-1)
IF FAULT$<>"" THEN Y'CLOSE(); ERASE OUT$; PRINT FAULT$; END
PRINT OUT$+" is ready to send."
END

! Reads the current line. SALE is what your customer pays for it, 10% more than AMOUNT. R is the index of its rate.
READ_LINE:
S$="SpecifiedLineTradeSettlement/"
LINE$=FNVALUE$("ID|AssociatedDocumentLineDocument/LineID")
ITEM$=FNVALUE$("Item/Name|SpecifiedTradeProduct/Name")
IF LINE$="" OR ITEM$="" THEN PRINT "A line has no number or no name"; END
R=FNNUMBER("Item/ClassifiedTaxCategory/Percent|"+S$+"ApplicableTradeTax/RateApplicablePercent")=VAT[1]
AMOUNT=SIGN*FNNUMBER("LineExtensionAmount|"+S$+"SpecifiedTradeSettlementLineMonetarySummation/LineTotalAmount")
SALE=ROUND(AMOUNT*1.1,2)
QUANTITY=FNNUMBER("InvoicedQuantity|CreditedQuantity|SpecifiedLineTradeDelivery/BilledQuantity")
IF UNIT$="" THEN UNIT$="C62"                   ! pieces
IF QUANTITY=0 THEN QUANTITY=1
IF QUANTITY*SALE<0 THEN QUANTITY=-QUANTITY     ! a price must not be negative
RETURN

! Writes an element of the new invoice, such as Delivery/ActualDeliveryDate. Missing parents are created. Those that the
! previous element has, too, are used again. The path of the previous element itself, or of one of its parents, begins
! another element, such as the next invoice line. After an error, FAULT$ has its message, and nothing more is written.
DEF FNPUT(LOCAL PATH$,LOCAL VALUE$)
  LOCAL NAME$
  IF FAULT$<>"" THEN RETURN 0
  PATH$="/"+PATH$
  WHILE OPEN$=PATH$ OR POS(OPEN$+"/"=PATH$)<>1
    Y'SET_ELEMENT("","",2,1,0); OPEN$=MID(OPEN$,1,POS("/"=OPEN$,-1)-1)
  WEND
  WHILE OPEN$<>PATH$
    NAME$=MID(PATH$,LEN(OPEN$)+2)+"/"; NAME$=MID(NAME$,1,POS("/"=NAME$)-1),OPEN$=OPEN$+"/"+NAME$
    IF OPEN$<>PATH$ OR VALUE$="" THEN Y'BUILD("cac:"+NAME$,"") ELSE GOSUB BUILD_VALUE
    IF Y'COMMIT()<>1 THEN FAULT$=MSG(-1); RETURN 0
  WEND
  RETURN 1
END_DEF

BUILD_VALUE:
IS_AMOUNT=MID(NAME$,-6)="Amount",IS_QUANTITY=MID(NAME$,-8)="Quantity"
IF IS_AMOUNT OR IS_QUANTITY THEN VALUE$=REPLACE(VALUE$,POINT$,".")
Y'BUILD("cbc:"+NAME$,VALUE$)
IF IS_AMOUNT THEN Y'ADD_ATTRIBUTE("currencyID",CURRENCY$)
IF IS_QUANTITY THEN Y'ADD_ATTRIBUTE("unitCode",UNIT$)
RETURN

! Writes the VAT category, which the totals and each line need.
DEF FNPUT_RATE(LOCAL PATH$)
  OK=FNPUT(PATH$+"ID","S")                     ! standard or reduced rate
  OK=FNPUT(PATH$+"Percent",REPLACE(STR(VAT[R]),POINT$,"."))
  RETURN FNPUT(PATH$+"TaxScheme/ID","VAT")
END_DEF

! Returns a number of the received invoice. XML has decimal points, also if the user works with decimal commas. A comma is
! error 26, since 1,50 would be booked as 150.
DEF FNNUMBER(LOCAL PATHS$)=NUM(REPLACE(REPLACE(FNVALUE$(PATHS$),",","?"),".",POINT$))

! Returns the value at the first of several paths, separated by |, that has one. The current element stays the same. Š
! and line ends are replaced: Š would separate the fields of a record, and the text after a line end would look like
! another line of the invoice. XML also has line ends written as &#13;.
DEF FNVALUE$(LOCAL PATHS$)
  LOCAL PATH$,P,DEPTH,VALUE$
  WHILE PATHS$<>"" AND VALUE$=""
    P=POS("|"=PATHS$+"|"),DEPTH=0; PATH$=MID(PATHS$,1,P-1)+"/",PATHS$=MID(PATHS$,P+1)
    WHILE PATH$<>""
      P=POS("/"=PATH$)
      IF FNCHILD(PATH$(1,P-1))=0 THEN BREAK
      DEPTH=DEPTH+1,PATH$=MID(PATH$,P+1)
    WEND
    IF PATH$="" THEN VALUE$=X'READ_ELEMENT$(1),UNIT$=X'READ_ATTRIBUTE$("unitCode")
    VALUE$=REPLACE(REPLACE(REPLACE(VALUE$,$8A$,"S"),$0D$,""),$0A$," ")
    WHILE DEPTH>0
      X'SET_ELEMENT("","",2,1,0); DEPTH=DEPTH-1
    WEND
  WEND
  RETURN VALUE$
END_DEF

! Moves to the first child with this name, or returns 0 and stays. Prefixes depend on the sender: cbc:ID, ns3:ID or ID.
DEF FNCHILD(LOCAL NAME$)
  IF X'SET_ELEMENT("","",2,2,0)<>1 THEN RETURN 0
  IF FNIS(NAME$) OR FNSIBLING(NAME$) THEN RETURN 1
  X'SET_ELEMENT("","",2,1,0)
  RETURN 0
END_DEF

! Moves to the next sibling with this name, or returns 0 and moves to the last sibling.
DEF FNSIBLING(LOCAL NAME$)
  LOCAL IS_FOUND
  REPEAT
    IS_FOUND=X'NEXT_SIBLING()=1
  UNTIL IS_FOUND=0 OR FNIS(NAME$)
  RETURN IS_FOUND
END_DEF
DEF FNIS(LOCAL NAME$)=MID(":"+X'READ_ELEMENT$(2),-LEN(NAME$)-1)=":"+NAME$
