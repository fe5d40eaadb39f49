! In a sticky folder such as /tmp, a file of another user can be neither replaced nor erased. CLOSE and ERASE say so.
! root
SHELL WAIT "mkdir box; echo old >box/report; chmod 1777 box; chown -R 64001 box"
SERIAL "print.bas"; OPEN LOCK (1)"print.bas"
PRINT (1)"OPEN (1)""*pdf*;FILE=box/report""; PRINT (1)""new"""
PRINT (1)"CLOSE (1,ERR=*NEXT); PRINT ""closed""; END"
PRINT (1)"PRINT STR(ERR)"
PRINT (1)"ERASE ""box/report"",ERR=*NEXT; PRINT ""erased""; END"
PRINT (1)"PRINT MSG(-1)"
CLOSE (1)
SHELL WAIT "setpriv --bounding-set -all $VLT_BUILD/vltwin print.bas; cat box/report; ls box"
! => 13
! => Permission denied
! => old
! => report
