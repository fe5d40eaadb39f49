! The electronic invoice among the examples, from a sender who has other prefixes and a letter that parts fields.
! commas
E$=MID(PGN,1,POS("/tests/"=PGN))+"examples/e_invoice"
SHELL WAIT "sed 's/cbc:/ns3:/g; s/Oak/Lamp'$(printf '\305\240')'/; s/1500.00/-1500.05/' '"+E$+".xml' >other.xml"
SHELL WAIT """$VLT_BUILD/vltwin"" '"+E$+".bas' -ARG other.xml"  ! => Invoice 2026-0815 of 2026-12-30 from Müller & Söhne
! => LampS table                                   1,500.05-
! => Chair, upholstered                            2,160.50
! => Delivery and assembly                           135.00
! => Total                                           795.45
! => outgoing-other.xml is ready to send.
SHELL WAIT "grep -o '[0-9.-]*</cbc:LineExt' outgoing-other.xml; head -1 outgoing-other.xml"
! => -1650.06</cbc:LineExt
! => 2376.55</cbc:LineExt
! => 148.5</cbc:LineExt
! => <?xml version='1.0' encoding='UTF-8'?>
OPEN (1)"purchases"; READ (1)ITEM$,AMOUNT; PRINT ITEM$,AMOUNT,FIN(1,"NUMREC")  ! => LampS table-1500.053
