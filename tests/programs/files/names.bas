! Finding, creating and erasing files: prefixes, folders and patterns.
SETERR *PROCEED; SET_PARAM 'WT'=0
DIRECTORY "D1"; DIRECTORY "D2"; DIRECTORY "D1"; PRINT ERR  ! =>  12
PREFIX "D2/"; SERIAL "X"; PREFIX ""; SERIAL "X"
PREFIX "D1/ D2/"; OPEN (1)"X"; PRINT POS("\D2\X"=PATH(1))>0  ! =>  1
SERIAL "X"; PRINT ERR                ! =>  12
CLOSE (1); PREFIX ""; PREFIX (3),(4)"D2/"; PRINT PREFIX_TEXT(3),PREFIX_TEXT(4); PREFIX (4) ! => D2/
SERIAL "A*B"; OPEN (1)"A_B"; PRINT CHANNEL_OF("A*B")  ! =>  1
ERASE "A_B",ERR=*NEXT
PRINT ERR                            ! =>  0
CLOSE (1); ERASE "A_B"; ERASE "NONE"; PRINT ERR  ! =>  12
ERASE "D2"; PRINT ERR                ! =>  0
RENAME "X" TO "D1/Y"; OPEN (1)"D1/Y"; CLOSE (1)
SERIAL "X"; RENAME "X" TO "D1/Y"; PRINT ERR  ! =>  12
PROGRAM "P1"; OPEN (1,RECORD_SIZE=1)"P1"
READ RECORD (1,SIZ=1000)A$; PRINT LEN(A$),A$(1,8)  ! =>  256[Vltprg]
CLOSE (1)

DIRECTORY "D3"; SERIAL "D3/B"; SERIAL "D3/A"; OPEN (1)"D3"
FOR I=1 TO 5; READ (1,END=*BREAK)A$; PRINT A$," ",; NEXT I
PRINT                                ! => . .. A B
WRITE (1)"X"; PRINT ERR              ! =>  13

! Stored names contain no password, also if OPEN has failed.
CLOSE (1); OPEN (1,ERR=*NEXT)"[odbc]shop;cust;USER=anna;PSWD=secret;KEY=id"
PRINT ERR,PATH(-1)                   ! =>  12[odbc]shop;cust;USER=anna;PSWD=***;KEY=id
SHELL WAIT "mkfifo pipe"; OPEN (1)"pipe"; PRINT POS("pipe"=PATH(1))>0  ! =>  1
