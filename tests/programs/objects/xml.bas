! XML documents: real invoices, and every method of the object.
DEF OBJECT X,"*XML"
PRINT X'OPEN("ubl.xml","")                                   ! =>  1
PRINT "Invoice ",X'READ_CHILDELEMENT$("cbc:ID")              ! => Invoice 2026-0815
PRINT X'SET_ELEMENT("cac:InvoiceLine","",2,2,1)              ! =>  1
REPEAT
AMOUNT=NUM(X'READ_CHILDELEMENT$("cbc:LineExtensionAmount"))
X'SET_ELEMENT("cac:Item","",2,2,1)
PRINT X'READ_CHILDELEMENT$("cbc:Name"),@(25),AMOUNT:"#,##0.00" ! => Oak table                1,500.00
X'SET_ELEMENT("","",2,1,0)                                   ! => Chair, upholstered       2,160.50
UNTIL X'NEXT_SIBLING()<>1 OR X'READ_ELEMENT$(2)<>"cac:InvoiceLine" ! => Delivery and assembly      135.00
X'CLOSE()

! The other format (CII) has the same values at a deeper level.
X'OPEN("cii.xml","")
X'SET_ELEMENT("rsm:SupplyChainTradeTransaction","",2,2,1)
X'SET_ELEMENT("ram:IncludedSupplyChainTradeLineItem","",2,2,1)
REPEAT
X'SET_ELEMENT("ram:SpecifiedTradeProduct","",2,2,1)
PRINT X'READ_CHILDELEMENT$("ram:Name"),@(25),               ! => Oak table                1500.00
X'SET_ELEMENT("ram:SpecifiedLineTradeSettlement","",2,3,1)   ! => Chair, upholstered       2160.50
X'SET_ELEMENT("","",2,2,0)
PRINT X'READ_CHILDELEMENT$("ram:LineTotalAmount")
X'SET_ELEMENT("","",2,1,0); X'SET_ELEMENT("","",2,1,0)
UNTIL X'NEXT_SIBLING()<>1
X'CLOSE()

! Handles, and the list of methods
DEF OBJECT Y,"*XML"; PRINT X,Y                               ! =>  200001 200002
DROP OBJECT X; DEF OBJECT X,"*XML"; PRINT X                  ! =>  200001
L$=X'*; PRINT POS(","=L$,1,0),MID(L$,1,31)                   ! =>  12ADD_ATTRIBUTE(),ADD_CHILDELEMEN

! An object that was opened for the other way of reading has only this one.
DEF OBJECT Z,"*XML"
PRINT Z'OPEN("a.xml","API=SAX"),Z'OPEN("a.xml","API=DOM"),Z'CLOSE(),MSG(-1) ! =>  0 0 0Varlenta does not support SAX interface (err/ret=0/0)
DROP OBJECT Z

! Moving between elements, and the value of an element
PRINT X'OPEN("<r><a k=' v '> x <!--c--> y </a><b/></r>","SOURCE=STRING") ! =>  1
PRINT X'READ_ELEMENT$(2),"[",X'READ_ELEMENT$(1),"]"          ! => r[]
PRINT X'SET_ELEMENT("a","",2,2,1),X'READ_ELEMENT$(1),"[",X'READ_ATTRIBUTE$("k"),"]" ! =>  1x[ v ]
PRINT X'NEXT_SIBLING(),X'READ_ELEMENT$(2),X'NEXT_SIBLING()   ! =>  1b 0
PRINT X'PREVIOUS_SIBLING(),X'READ_ELEMENT$(2),X'PREVIOUS_SIBLING() ! =>  1a 0
PRINT X'SET_ELEMENT("zz","",2,3,1),X'READ_ELEMENT$(2)        ! =>  0r
PRINT X'SET_ELEMENT("","",2,1,0),X'SET_ELEMENT("r","",2,3,1) ! =>  0 1
PRINT X'SET_ELEMENT("","x",2,2,3),X'SET_ELEMENT("k"," v ",1,3,2),X'SET_ELEMENT("k","v",1,3,2) ! =>  1 1 0

! A missing value differs from an empty one.
PRINT X'READ_ATTRIBUTE$("k"),MSG(-1)                         ! => Unable to find the XML attribute (err/ret=0/0)

! A whole file in one element
B$=DIM(8000000,"base64")
X'CLOSE(); X'OPEN("<r><file>"+B$+"</file></r>","SOURCE=STRING")
C$=X'READ_CHILDELEMENT$("file"); PRINT C$=B$                 ! =>  1
X'SET_ELEMENT("","",2,2,0); PRINT X'READ_ELEMENT$(2)         ! => file
X'CLOSE()

! New elements
PRINT X'OPEN("a.xml","SOURCE=FILE"),X'COMMIT()               ! =>  1 1
PRINT X'ADD_CHILDELEMENT("c",""),MSG(-1)                     ! =>  0No element has been built (err/ret=0/0)
PRINT X'BUILD("item",""),X'ADD_CHILDELEMENT("c","Tom & Jerry, 2 < 3"),X'ADD_ATTRIBUTE("k","v"),X'COMMIT(),X'READ_ELEMENT$(2) ! =>  1 1 1 1item
PRINT X'BUILD("1a","x"),X'COMMIT()                           ! =>  0 0
PRINT X'BUILD("a","x"+$01$),MSG(-1)                          ! =>  0A document can't hold the control character 1 (err/ret=0/0)
F$="a.xml"; GOSUB SHOW                                       ! => <r>
! =>   <item>
! =>     <c k="v">Tom &amp; Jerry, 2 &lt; 3</c>
! =>   </item>
! => </r>
Y'OPEN("a.xml",""); Y'BUILD("y",""); X'BUILD("x",""); PRINT Y'COMMIT(),X'COMMIT(),MSG(-1) ! =>  1 0The file has changed since it was read (err/ret=0/0)
X'CLOSE(); X'OPEN("a.xml",""); X'BUILD("x",""); PRINT X'COMMIT() ! =>  1
X'CLOSE(); Y'CLOSE()

! New documents
PRINT X'CREATE("n.xml","DOC_ROOT=orders"),X'CLOSE(),X'CREATE("n.xml","DOC_ROOT=orders") ! =>  1 1 0
PRINT X'CREATE("n.xml","OVERWRITE=Y;DOC_ROOT=a b")           ! => -3
PRINT X'CREATE("file:m.xml","DOC_ROOT=r")                     ! =>  0
PRINT X'CREATE("m.xml","DOC_ROOT=r a='"+$80$+"'"),X'CLOSE()     ! =>  1 1
F$="m.xml"; GOSUB SHOW                                       ! => <?xml version="1.0" encoding="iso-8859-1" ?>
! => <r a='&#8364;'>
! => </r>
F$="n.xml"; GOSUB SHOW                                       ! => <?xml version="1.0" encoding="iso-8859-1" ?>
! => <orders>
! => </orders>
PRINT X'CREATE("n.xml","DOC_ROOT=Invoice xmlns='urn:i' xmlns:cbc='urn:c'") ! =>  1
X'BUILD("cbc:ID","1"); X'COMMIT(); GOSUB SHOW                ! => <?xml version="1.0" encoding="iso-8859-1" ?>
! => <Invoice xmlns='urn:i' xmlns:cbc='urn:c'>
! =>   <cbc:ID>1</cbc:ID>
! => </Invoice>
X'CLOSE()

! Letters outside of the character set are read as their base letters, and stay unchanged in the file.
X'OPEN("letters.xml",""); PRINT X'READ_CHILDELEMENT$("city"),X'READ_CHILDELEMENT$("price")="5 "+$80$ ! => Lódz 1
PRINT X'READ_CHILDELEMENT$("name")                          ! => Müller
X'BUILD("more",""); X'COMMIT(); X'CLOSE()
OPEN (1,RECORD_SIZE=200)"letters.xml"; READ RECORD (1)L$; CLOSE (1)
PRINT POS($C581C3B364C5BA$=L$)>0,POS($3520E282AC$=L$)>0      ! =>  1 1

! The example
CALL MID(PGN,1,POS("/tests/"=PGN))+"examples/e_invoice.bas"  ! => Invoice 2026-0815 of 2026-12-30 from Müller & Söhne
! => Oak table                                     1,500.00
! => Chair, upholstered                            2,160.50
! => Delivery and assembly                           135.00
! => Total                                         3,795.50
! => outgoing-e_invoice.xml is ready to send.

! Invalid calls
SETERR *PROCEED
X'NOTHING(); PRINT ERR,                                      ! =>  88 36 41 41 26 36 88
X'OPEN("a.xml"); PRINT ERR,; X'OPEN("a.xml","")
A$=X'READ_ELEMENT$(3); PRINT ERR,; A$=X'READ_ELEMENT$(1.5); PRINT ERR,
A=X'READ_ELEMENT(1); PRINT ERR,; A=X'CLOSE; PRINT ERR,; X'CLOSE=1; PRINT ERR
X'OPEN("a.xml",ERR=TAKEN); PRINT "not here"
TAKEN: PRINT "taken"                                         ! => taken
END

SHOW: OPEN (1)F$
NEXT_LINE: READ (1,END=SHOWN)L$; PRINT L$; GOTO NEXT_LINE
SHOWN: CLOSE (1); RETURN
