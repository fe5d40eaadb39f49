! Devices opened by their names, and links to devices.
SETERR *PROCEED
OPEN (1)"/dev/null"; OPEN (2)"/dev/null"      ! nobody has it alone
PRINT (1)"gone"; READ (1,END=*PROCEED)A$; PRINT ERR,IND(1)  ! =>  2 0
PURGE (1); LOCK (1); PRINT (1)'XX'; PRINT ERR  ! =>  29
CLOSE
OPEN (1)"/dev/full"; PRINT (1)"A"; PRINT ERR   ! =>  4
CLOSE
OPEN (1)"COM99"; PRINT ERR,MSG(-1)             ! =>  12IE_BADID Invalid/unsupported device I.D.
OPEN (1)"LPT9"; PRINT ERR                      ! =>  12
SERIAL "COM1"; PRINT ERR                       ! =>  10

! A link names the device, or itself.
SERIAL "lp"; OPEN LOCK (1)"lp"; A$="[Vltdev]/dev/null"; PRINT (1)A$+DIM(256-LEN(A$)),; CLOSE
SHELL WAIT "chmod +x lp"
OPEN (1)"lp"; PRINT PATH(1); CLOSE             ! => \dev\null
ERASE "lp"
SERIAL "lp"; OPEN LOCK (1)"lp"; A$="[Vltlnk]lp"; PRINT (1)A$+DIM(256-LEN(A$)),; CLOSE
SHELL WAIT "chmod +x lp"
OPEN (2)"none"; OPEN (1)"lp"; PRINT ERR        ! =>  10
