! System parameters that change the behaviour of keyed files.
SETERR *PROCEED
SET_PARAM 'KF'=1; KEYED "A",4,[1:1:1],2,50; OPEN (1)"A"; PRINT FIN(1,"KEY_OPTIONS")  ! => 1
WRITE (1,KEY="1")"C"; WRITE (1,KEY="2")"A"
WRITE (1,KEY="3")"B"; PRINT ERR                  ! =>  2
SET_PARAM 'EX'; WRITE (1,KEY="3")"B"; PRINT FIN(1,"NUMREC")  ! => 3
SET_PARAM 'LU'; WRITE (1,KEY="3")"B"; PRINT ERR  ! =>  13
EXTRACT (1,KEY="3")R$; WRITE (1)"b"; READ (1,KEY="3")R$; PRINT R$; SET_PARAM -'LU'  ! => b

! The key of the next record, and that of the last one
READ (1,KEY="1")R$
PRINT KEY(1,KNO=1)                               ! => b
READ (1,KEY="1",KNO=0)R$
SET_PARAM 'KR','NK'
PRINT KEY(1,KNO=1),KEP(1)                        ! => A1
SET_PARAM -'KR',-'NK'; CLOSE (1)

! Keys padded with zeros; searching by the beginning of a key; slots without padding
SET_PARAM 'KF'=0,'PZ'; KEYED "B",4,0,20; SET_PARAM -'PZ'; OPEN (1)"B"
WRITE (1,KEY="AB")"x"; PRINT HEX(KEC(1)),HEX(MID(FIB(1),17,1))  ! => 414244
READ RECORD (1,KEY="AB")R$; PRINT LEN(R$)        ! =>  20
SET_PARAM 'SR'; READ RECORD (1,KEY="AB")R$; PRINT LEN(R$)  ! =>  2
SORT "S",4; OPEN (2)"S"; PRINT FIN(2,"FILE_CREATE")  ! => SORT "S",4,SEP=$8A$
KEYED LOAD (1); PRINT SYSTEM_INFO(67)
! => Done - loaded key number 0 with 1 keys
! =>  1

! A file that belongs to a journal can be opened only while a journal is open.
SETERR 0
FOR F=0 TO 1
N$="J"+STR(F); KEYED N$,4,0,50,OPT=STR(F); TRANSACTION ENABLE N$
L$="opened"; OPEN (3,ERR=NOJOURNAL)N$
NOJOURNAL: L$="error "+STR(ERR)
TRANSACTION DISABLE N$; OPEN (3)N$; CLOSE (3)
PRINT L$
NEXT F
! => error 69
! => error 69

! The journal shows nothing of an encrypted file.
TRANSACTION OPEN "JOURNAL"
FOR F=0 TO 1
N$="E"+STR(F); KEYED N$,4,0,-50,OPT="1"; TRANSACTION ENABLE N$
OPEN LOCK (3)N$; IF F THEN PASSWORD (3)"twelve chars" AND DATA
WRITE (3,KEY="A")"told "+N$; CLOSE (3)
NEXT F
TRANSACTION CLOSE
OPEN (3,RECORD_SIZE=1)"JOURNAL"; J$=READ_RECORD(3,SIZ=2000,IND=0)
PRINT POS("told E0"=J$)>0,POS("told E1"=J$)  ! =>  1 0
