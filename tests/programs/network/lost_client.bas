! If the connection to a user breaks, the program ends and unlocks its records within a second, whatever it was doing.
KEYED "stock",2; OPEN (1)"stock"; WRITE (1,KEY="A1")"Table"; CLOSE (1)
CUT$="WAIT 60|SHELL WAIT ""sleep 60""|MSGBOX ""?""|OPEN (2)""[tcp];0""; READ (2)A$|REPEAT; PRINT 1; UNTIL 0|"
CUT$+="MULTI_LINE 1,@(1,1,9,1); REPEAT; MULTI_LINE READ 1,A$,ERR=*NEXT; UNTIL 0|"
FOR I=1 TO 6; E=POS("|"=CUT$)
SERIAL "busy.bas"; OPEN LOCK (2)"busy.bas"
PRINT (2)"OPEN (1)""stock""; EXTRACT (1,KEY=""A1"")A$; SERIAL ""held"""; PRINT (2)CUT$(1,E-1); PRINT (2)"SERIAL ""more"""; CLOSE (2)
SHELL WAIT "sh cut.sh"
OPEN (1)"stock"; EXTRACT (1,KEY="A1",RETRY=2)A$; PRINT A$,I
! => Table 1
! => Table 2
! => Table 3
! => Table 4
! => Table 5
! => Table 6
CLOSE (1); ERASE "busy.bas","held"; CUT$=CUT$(E+1)
NEXT
OPEN (1,ERR=*NEXT)"more"
PRINT ERR ! =>  12
