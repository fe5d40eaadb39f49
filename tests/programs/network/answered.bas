! Data is stored before the program answers, even if the program has exclusive use of its files and is killed afterwards.
! beside: bash served.sh
! beside => stored 30 times
SHELL WAIT "while [ ! -e killed ]; do sleep .1; done"
OPEN (1)"orders"; PRINT FIN(1,"NUMREC")         ! => 30
OPEN (2)"journal"
L: READ RECORD (2,END=DONE)A$; N++; GOTO L
DONE: PRINT N                                   ! =>  30
OPEN (3)"sales"; PRINT FIN(3,"NUMREC")          ! => 30
