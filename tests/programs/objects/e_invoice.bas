! examples/e_invoice.bas, with an invoice that has other XML prefixes, and a letter that would separate fields.
! commas
E$=MID(PGN,1,POS("/tests/"=PGN))+"examples/e_invoice"
PROGRAM$="""$VLT_BUILD/vltwin"" '"+E$+".bas' -ARG "
SHELL WAIT "sed 's/cbc:/ns3:/g; s/Oak/Lamp'$(printf '\305\240')'/; s/1500.00/-1500.05/; s/Chair, /Chair,\&#13;\n/' '"+E$+".xml' >other.xml"
SHELL WAIT PROGRAM$+"other.xml"                            ! => Invoice 2026-0815 of 2026-12-30 from Müller & Söhne
! => LampS table                                   1,500.05-
! => Chair, upholstered                            2,160.50
! => Delivery and assembly                           135.00
! => Total                                           795.45
! => outgoing-other.xml is ready to send.
SHELL WAIT "sed -n '/<cac:InvoiceLine>/,$p' outgoing-other.xml | grep -o '[0-9.-]*</cbc:LineExt'; head -1 outgoing-other.xml"
! => -1650.06</cbc:LineExt
! => 2376.55</cbc:LineExt
! => 148.5</cbc:LineExt
! => <?xml version='1.0' encoding='UTF-8'?>
OPEN (1)"purchases"; READ (1)ITEM$,AMOUNT; PRINT ITEM$,AMOUNT,FIN(1,"NUMREC"); CLOSE (1)  ! => LampS table-1500.053

! Credit notes in both formats are booked with negative amounts. The new invoice keeps rates, units and the currency.
SHELL WAIT PROGRAM$+"credit.xml"                           ! => Credit note C-7 of 2026-12-30 from Nordisk Jern A/S
! => Screws, returned                              1,500.05-
! => Handbook                                        250.00-
! => Total                                         1,750.05-
! => outgoing-credit.xml is ready to send.
OPEN (1)"purchases"; READ (1,KEY="Nordisk Jern A/S/C-7/2")ITEM$,AMOUNT,CURRENCY$; PRINT ITEM$,AMOUNT,CURRENCY$; CLOSE (1)
! => Handbook-250DKK
SHELL WAIT "grep -E 'Taxable|Percent|Invoiced' outgoing-credit.xml | sed 's/^ *//'"
! => <cbc:TaxableAmount currencyID="DKK">-1650.06</cbc:TaxableAmount>
! => <cbc:Percent>19</cbc:Percent>
! => <cbc:TaxableAmount currencyID="DKK">-275</cbc:TaxableAmount>
! => <cbc:Percent>7</cbc:Percent>
! => <cbc:InvoicedQuantity unitCode="H87">-600000</cbc:InvoicedQuantity>
! => <cbc:Percent>19</cbc:Percent>
! => <cbc:InvoicedQuantity unitCode="C62">-2</cbc:InvoicedQuantity>
! => <cbc:Percent>7</cbc:Percent>

! This one has a long text and a large amount.
CHANGE$="s/Invoice\b/CreditNote/g; s/InvoiceLine/CreditNoteLine/; s/Invoiced/Credited/g; s/1500.00/1500000000.00/"
SHELL WAIT "sed ""$(printf 's/Chair/%01000d/; ')"+CHANGE$+""" '"+E$+".xml' >note.xml"
SHELL WAIT PROGRAM$+"note.xml | sed 2,4d"     ! => Credit note 2026-0815 of 2026-12-30 from Müller & Söhne
! => Total                                 1,500,002,295.50-
! => outgoing-note.xml is ready to send.

! The checker accepts all of them, and finds a line that is wrong by a cent, a missing rate and a negative price.
CHECK$="python3 check_invoice.py "
SHELL WAIT CHECK$+"outgoing-*.xml"                         ! => outgoing-credit.xml: is right
! => outgoing-note.xml: is right
! => outgoing-other.xml: is right
FOR I=1 TO 3
READ_DATA CHANGE$
SHELL WAIT "perl -0pe '"+CHANGE$+"' outgoing-credit.xml >wrong.xml; "+CHECK$+"wrong.xml | cut -d: -f2"
NEXT I
DATA "s/-275(?=<.cbc:Line.*?Hand)/-275.01/s"              ! =>  Line
DATA "s/<cac:TaxSubtotal>.*?<.cac:TaxSubtotal>//s"        ! =>  Rates
DATA "s/-2</2</; s/137.5</-137.5</"                       ! =>  Price

SHELL WAIT "sed 's/>381</>261</' credit.xml >billed.xml"; SHELL WAIT PROGRAM$+"billed.xml | sed -n 4p"
! => Total                                         1,750.05-

! An amount with a comma isn't valid, and must not be booked as a hundred times as much.
SHELL WAIT "sed 's/1500.00/1,50/' '"+E$+".xml' >comma.xml; "+PROGRAM$+"comma.xml 2>&1 | tail -n1"  ! => "1?50" is not a number

! A document of another type creates no file.
SHELL WAIT "echo '<Order/>' >order.xml; "+PROGRAM$+"order.xml; ls *order*"
! => This is not an invoice, but a document of the type Order
! => order.xml
