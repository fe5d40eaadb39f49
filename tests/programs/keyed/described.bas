! Files created from the description that FID( returns for another file, and keys extracted from records by a table.
KEYED "K",10,["MAIN":2:1:8:"DU"]+[3:1:4],0,-80,20,OPT="0",SEP=$8A$
OPEN (1)"K"; C$=FIN(1,"KEY_DEFINITION"); D$=FID(1); T$=MID(FIB(1),85); CLOSE (1)
ERASE "K"; FILE D$; OPEN (1)"K"
PRINT FIN(1,"KEY_DEFINITION")       ! => 10,[2:1:8:"DU"]+[3:1:4]
PRINT FIN(1,"RSZ"),FIN(1,"KEY_OPTIONS"),HEX(FIN(1,"SEPARATOR"))  ! => 8008A
CLOSE (1)
FILE D$,ERR=*NEXT
PRINT ERR                           ! =>  12
F$=$8A$; R$="x"+F$+"AB"+F$+"CDEFG"+F$
PRINT HEX(KEY_OF("K1",R$,T$,0))     ! => 4B31
PRINT HEX(KEY_OF("K1",R$,T$,1))     ! => BEBDFFFFFFFFFFFF43444546
PRINT HEX(KEY_OF(R$,T$,-1))         ! => 414200000000000043444546
A$=KEY_OF(R$,T$,2,ERR=NOKEY)
NOKEY: PRINT ERR                    ! =>  41
A$=KEY_OF(R$,T$,0,ERR=NOEXT)
NOEXT: PRINT ERR                    ! =>  47

! Keys in a table have their own numbers.
T$=$0001000202030002FF$
PRINT KEY_OF("AB"+$8A$,T$,0)                     ! => AB
PRINT KEY_OF("AB"+$8A$+"x"+$8A$+"CD"+$8A$,T$,2)  ! => CD
PRINT KEY_OF("AB"+$8A$,T$,1,ERR=*NEXT)
PRINT ERR                                        ! =>  41

INDEXED "I",10,20; OPEN (2)"I"; D$=FID(2); CLOSE (2); ERASE "I"
FILE D$; OPEN (2)"I"; PRINT FID(2)=D$  ! =>  1

SET_PARAM 'FF'=3
OPEN (1)"K"; D$=FID(1); T$=MID(FIN(1),86); CLOSE (1); ERASE "K"
FILE D$,T$; OPEN (1)"K"
PRINT FIN(1,"KEY_DEFINITION")       ! => 10,[2:1:8:"D"]+[3:1:4]
CLOSE (1); SERIAL "S"; OPEN (1)"S"; D$=FID(1); CLOSE (1); ERASE "S"; FILE D$
PRINT HEX(KEY_OF(R$,T$,1)),HEX(KEY_OF(R$,T$,257))  ! => BEBDFFFFFFFFFFFF43444546414200000000000043444546
