! Reads an electronic invoice (UBL), books its lines, and writes the invoice that goes on to a customer.
! ./run examples/e_invoice.bas, or another invoice: ./run examples/e_invoice.bas -ARG received.xml

FILE$=MID(PGN,1,LEN(PGN)-LEN("e_invoice.bas"))+"e_invoice.xml"; FILE$=ARG(1,ERR=*NEXT)
DEF OBJECT X,"*XML"
IF X'OPEN(FILE$,"")<>1 THEN PRINT MSG(-1); END
NUMBER$=FNVALUE$("ID"),SUPPLIER$=FNVALUE$("AccountingSupplierParty/Party/PartyName/Name")
IF SUPPLIER$="" THEN SUPPLIER$=FNVALUE$("AccountingSupplierParty/Party/PartyLegalEntity/RegistrationName")
PRINT "Invoice ",NUMBER$," of ",FNVALUE$("IssueDate")," from ",SUPPLIER$

! The new invoice has the same lines, with ten per cent more on each. Invoices are in UTF-8, as their first line says.
! It is named after the one received: others work in this folder, too.
OUT$="outgoing-"+MID(FILE$,POS("/"=FILE$,-1)+1)
DEF OBJECT Y,"*XML"
U$="urn:oasis:names:specification:ubl:schema:xsd:"
ROOT$="Invoice xmlns='"+U$+"Invoice-2' xmlns:cac='"+U$+"CommonAggregateComponents-2'"
ROOT$=ROOT$+" xmlns:cbc='"+U$+"CommonBasicComponents-2'"
SERIAL OUT$,ERR=*NEXT
OPEN PURGE (2)OUT$
PRINT (2)"<?xml version='1.0' encoding='UTF-8'?>"
PRINT (2)"<"+ROOT$+"/>"
CLOSE (2)
IF Y'OPEN(OUT$,"")<>1 THEN PRINT MSG(-1); END
Y'BUILD("cbc:ID","A-"+NUMBER$); Y'COMMIT(); Y'SET_ELEMENT("","",2,1,0)

! One record for each line, under the supplier, the invoice and the number of the line
KEYED "purchases",100,0,-1000,ERR=*NEXT
OPEN (1)"purchases"

IF FNDOWN("InvoiceLine")=0 THEN PRINT "It has no lines"; END
REPEAT
LINE$=FNVALUE$("ID"),ITEM$=FNVALUE$("Item/Name")
AMOUNT=NUM(REPLACE(FNVALUE$("LineExtensionAmount"),".",POINT$))  ! XML has points, whatever people write here
PRINT MID(ITEM$,1,39),@(40),AMOUNT:"###,###,##0.00-"
TOTAL=TOTAL+AMOUNT
WRITE (1,KEY=MID(SUPPLIER$,1,50)+"/"+NUMBER$+"/"+LINE$)ITEM$,AMOUNT

Y'BUILD("cac:InvoiceLine",""); Y'ADD_CHILDELEMENT("cbc:ID",LINE$)
Y'ADD_CHILDELEMENT("cbc:LineExtensionAmount",REPLACE(STR(ROUND(AMOUNT*1.1,2)),POINT$,"."))
Y'ADD_ATTRIBUTE("currencyID","EUR"); Y'COMMIT()
Y'BUILD("cac:Item",""); Y'ADD_CHILDELEMENT("cbc:Name",ITEM$); Y'COMMIT()
Y'SET_ELEMENT("","",2,1,0); Y'SET_ELEMENT("","",2,1,0)
UNTIL FNNEXT("InvoiceLine")=0
PRINT "Total",@(40),TOTAL:"###,###,##0.00-"
PRINT OUT$+" is ready to send."
END

! The value at a path of children, without moving there. Š would part the fields of a record.
DEF FNVALUE$(LOCAL PATH$)
  LOCAL P,DEPTH,VALUE$
  POINT$=MID(STR(1.5),2,1),PATH$=PATH$+"/"
  WHILE PATH$<>""
    P=POS("/"=PATH$)
    IF FNDOWN(PATH$(1,P-1))=0 THEN BREAK
    DEPTH=DEPTH+1,PATH$=MID(PATH$,P+1)
  WEND
  IF PATH$="" THEN VALUE$=REPLACE(X'READ_ELEMENT$(1),$8A$,"S")
  WHILE DEPTH>0
    X'SET_ELEMENT("","",2,1,0); DEPTH=DEPTH-1
  WEND
  RETURN VALUE$
END_DEF

! Goes to the first child of that name, or stays. Each sender has prefixes of his own: cbc:ID, ns3:ID or ID.
DEF FNDOWN(LOCAL NAME$)
  IF X'SET_ELEMENT("","",2,2,0)<>1 THEN RETURN 0
  IF FNIS(NAME$) OR FNNEXT(NAME$) THEN RETURN 1
  X'SET_ELEMENT("","",2,1,0)
  RETURN 0
END_DEF

! Goes on to the next one of that name in the same parent, else to the last of all.
DEF FNNEXT(LOCAL NAME$)
  LOCAL IS_THERE
  REPEAT
    IS_THERE=X'NEXT_SIBLING()=1
  UNTIL IS_THERE=0 OR FNIS(NAME$)
  RETURN IS_THERE
END_DEF
DEF FNIS(LOCAL NAME$)=MID(":"+X'READ_ELEMENT$(2),-LEN(NAME$)-1)=":"+NAME$
