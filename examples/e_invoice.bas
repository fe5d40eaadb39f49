! Reads an electronic invoice (UBL), books its lines, and writes the invoice that goes on to a customer.
! ./run examples/e_invoice.bas

FOLDER$=MID(PGN,1,LEN(PGN)-LEN("e_invoice.bas"))
DEF OBJECT X,"*XML"
IF X'OPEN(FOLDER$+"e_invoice.xml","")<>1 THEN PRINT MSG(-1); END
NUMBER$=X'READ_CHILDELEMENT$("cbc:ID")
PRINT "Invoice ",NUMBER$," of ",X'READ_CHILDELEMENT$("cbc:IssueDate")

! The new invoice has the same lines, with ten per cent more on each.
DEF OBJECT Y,"*XML"
U$="urn:oasis:names:specification:ubl:schema:xsd:"
ROOT$="Invoice xmlns='"+U$+"Invoice-2' xmlns:cac='"+U$+"CommonAggregateComponents-2'"
ROOT$=ROOT$+" xmlns:cbc='"+U$+"CommonBasicComponents-2'"
IF Y'CREATE("outgoing.xml","OVERWRITE=Y;DOC_ROOT="+ROOT$)<>1 THEN PRINT MSG(-1); END
Y'BUILD("cbc:ID","A-"+NUMBER$); Y'COMMIT(); Y'SET_ELEMENT("","",2,1,0)

! One record for each line, under the invoice and the number of the line
KEYED "purchases",16,0,-100,ERR=*NEXT
OPEN (1)"purchases"

IF X'SET_ELEMENT("cac:InvoiceLine","",2,2,1)<>1 THEN PRINT "It has no lines"; END
REPEAT
LINE$=X'READ_CHILDELEMENT$("cbc:ID")
AMOUNT=NUM(X'READ_CHILDELEMENT$("cbc:LineExtensionAmount"))
X'SET_ELEMENT("cac:Item","",2,2,1)                ! down into it,
ITEM$=X'READ_CHILDELEMENT$("cbc:Name")
X'SET_ELEMENT("","",2,1,0)                        ! and up again
PRINT ITEM$,@(40),AMOUNT:"##,##0.00"
TOTAL=TOTAL+AMOUNT
WRITE (1,KEY=NUMBER$+"/"+LINE$)ITEM$,AMOUNT

Y'BUILD("cac:InvoiceLine",""); Y'ADD_CHILDELEMENT("cbc:ID",LINE$)
Y'ADD_CHILDELEMENT("cbc:LineExtensionAmount",STR(AMOUNT*1.1)); Y'ADD_ATTRIBUTE("currencyID","EUR")
Y'COMMIT()
Y'BUILD("cac:Item",""); Y'ADD_CHILDELEMENT("cbc:Name",ITEM$); Y'COMMIT()
Y'SET_ELEMENT("","",2,1,0); Y'SET_ELEMENT("","",2,1,0)
UNTIL X'NEXT_SIBLING()<>1 OR X'READ_ELEMENT$(2)<>"cac:InvoiceLine"
PRINT "Total",@(40),TOTAL:"##,##0.00"
PRINT "outgoing.xml is ready to send."
