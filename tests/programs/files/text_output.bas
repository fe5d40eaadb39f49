! MNEMONIC: how a program can translate the text that it prints to a file or printer.
SERIAL "T"; OPEN LOCK (1)"T"; SETERR *PROCEED
MNEMONIC (1)'SB'="<b>",'SF'="</b>"; PRINT (1)'SB',"bold",'SF'," plain"
PRINT (1)'BR'; PRINT ERR                       ! =>  29
PRINT (1)@(0,32001); PRINT ERR                 ! =>  29
MNEMONIC (1)'GD'="-|"; PRINT (1)'GS',"AB 0",'GE',"AB 0"
MNEMONIC (1)'GD'="",'PE'="<<",'EF'=">>"; PRINT (1)"a",'PE',"wide"; PRINT (1)"b"
T$=""; FOR I=0 TO 255; T$=T$+UPPER(CHR(I)); NEXT I
MNEMONIC (1)'@@'=T$; PRINT (1)"small"; MNEMONIC (1)'@@'=""
TERMINAL_SIZE (1)10,0; PRINT (1)"0123456789ab"; TERMINAL_SIZE (1)200,0
PRINT (1)"ABCDE",@(1),"x",@(1),'SF',"y"
PRINT (1)"abcdef",@(1),; PRINT (1)"Z",; PRINT (1)@(3),"Y"
SET_PARAM 'EG'; PRINT (1)"[",'FRAME'(1,2,10,10,1,"x"),"]"; SET_PARAM 'EG'=0
PRINT (1)'BM',"kept",'BR','EM'," run"
CLOSE (1); OPEN (1)"T"
READ (1)A$; PRINT A$                           ! => <b>bold</b> plain
READ (1)A$; PRINT A$                           ! => -| *AB 0
READ (1)A$; PRINT A$                           ! => a<<wide>>
READ (1)A$; PRINT A$                           ! => b
READ (1)A$; PRINT A$                           ! => SMALL
READ (1)A$; PRINT A$                           ! => 0123456789
READ (1)A$; PRINT A$                           ! => ab
READ (1)A$; PRINT A$                           ! => AxCDE</b>y
READ (1)A$; PRINT A$                           ! => aZcYef
READ (1)A$; PRINT A$                           ! => []
READ (1)A$; PRINT HEX(A$)                      ! => 6B6570741B42522072756E
CLOSE (1); ERASE "T"

! A PRINT that fails leaves nothing in the file, neither complete lines nor text over other text.
SERIAL "T"; OPEN LOCK (1)"T"
PRINT (1)"lost",1/0
WRITE RECORD (1)"w"
PRINT (1)"next",; PRINT (1)@(1),"LOST",'LF',"and lost",1/0; PRINT (1)" line"
PRINT (1)"one",'LF',"two"
CLOSE (1); OPEN (1)"T"
FOR I=1 TO 9; READ (1,END=*BREAK)A$; PRINT A$,"/",; NEXT I
PRINT                                          ! => w/next line/one/two/
