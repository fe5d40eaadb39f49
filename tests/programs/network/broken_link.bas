! The connection to a partner breaks before the answer to WRITE, INSERT, CALL or READ. No statement is executed twice.
! beside: python3 cut.py
HQ$="[tcp]127.0.0.1;"+ENV("PORT"); KEYED "public/notes",[1:1:4:"+"],0,-40
SERIAL "cut"; OPEN (2)"public/notes"; OPEN (9,TIM=20)HQ$; CLOSE (9)
SETERR *PROCEED; RESTORE
FOR I=1 TO 4; READ_DATA A$,CUT$
PROCESS SERVER "HQ" OPEN HQ$; OPEN (1)"[rpc:HQ]notes"; SET_CHANNEL (1)IOL=LIST
OPEN PURGE (3)"cut"; PRINT (3)CUT$; CLOSE (3)
FOR J=1 TO 2
N$=""; ON I-1 GOSUB WRITES,INSERTS,CALLS,READS
PRINT A$,ERR," ",KEL(2)," ",MSG(ERR)
NEXT J
CLOSE (1); PROCESS SERVER "HQ" CLOSE
NEXT I
! => write 86 0001 The link to HQ is lost
! => write 86 0001 The link to HQ is lost
! => insert 86 0002 The link to HQ is lost
! => insert 86 0002 The link to HQ is lost
! => call 86 0003 The link to HQ is lost
! => call 86 0003 The link to HQ is lost
! => read 13 0003 The link to HQ is lost
! => read 13 0003 The link to HQ is lost
END
WRITES: WRITE (1)N$,A$; RETURN
INSERTS: INSERT (1); RETURN
CALLS: CALL "[rpc:HQ]note",A$; RETURN
READS: READ (1,KEY="0001")N$; RETURN
LIST: IOLIST N$,A$
DATA "write","FW","insert","FW","call","$c","read","FR"
