! Who is cut off gives back within a second what he held, whatever his program was doing.
KEYED "stock",2; OPEN (1)"stock"; WRITE (1,KEY="A1")"Table"; CLOSE (1)
CUT$="WAIT 60|SHELL WAIT ""sleep 60""|MSGBOX ""?""|OPEN (2)""[tcp];0""; READ (2)A$|REPEAT; PRINT 1; UNTIL 0|"
FOR I=1 TO 5; E=POS("|"=CUT$)
SERIAL "busy.bas"; OPEN LOCK (2)"busy.bas"
PRINT (2)"OPEN (1)""stock""; EXTRACT (1,KEY=""A1"")A$; SERIAL ""held"""; PRINT (2)CUT$(1,E-1); CLOSE (2)
SHELL WAIT "sh cut.sh"
OPEN (1)"stock"; EXTRACT (1,KEY="A1",RETRY=2)A$; PRINT A$,I
! => Table 1
! => Table 2
! => Table 3
! => Table 4
! => Table 5
CLOSE (1); ERASE "busy.bas","held"; CUT$=CUT$(E+1)
NEXT
