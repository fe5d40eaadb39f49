! FIN( and FIB( describe a file, and the statements that they return create it again.
INDEXED "ORDERS",100,80,SEP=$8A$
OPEN (1)"ORDERS"
PRINT FIN(1,"FILE_CREATE")          ! => INDEXED "ORDERS",100,80,SEP=$8A$
PRINT LEN(FIN(1)),LEN(FIB(1)),FIN(1,"MAXREC")  ! =>  68 212100
KEYED "K",10,["MAIN":2:1:8:"DU"]+[3:1:4],0,-80,20,BSZ=4,OPT="C0",SEP=*
OPEN (2)"K"; C$=FIN(2,"FILE_CREATE")
PRINT C$         ! => KEYED "K",10,["MAIN":2:1:8:"DU"]+[3:1:4],0,-80,20,BSZ=4,OPT="C0",SEP=*
PRINT FIN(2,"KEY_NAMES"),FIN(2,"SEPARATOR"),LEN(FIN(2)),LEN(FIB(2))  ! => #0,MAIN,*Dynamic* 215 468
WRITE (2,KEY="A")"x","y","z"
PRINT FIN(2,"NUMREC"),FIN(2,"EXTRACT"),FIN(2,"KEY_SIZE")  ! => 1010
CLOSE (2); ERASE "K"; EXECUTE C$; OPEN (2)"K"
PRINT FIN(2,"FILE_CREATE")=C$       ! =>  1
SERIAL "S"; OPEN (3)"S"; SET_PARAM 'FF'=3
D$=FID(3); PRINT HEX(D$(3,4))       ! => FFFFFFFF
PRINT FIN(3,"FILELENGTH")           ! => 0
