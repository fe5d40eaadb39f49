! The line to a partner breaks before his answer to a WRITE, an INSERT or a CALL. Nothing is done twice.
! beside: python3 cut.py
HQ$="[tcp]127.0.0.1;"+ENV("PORT"); KEYED "public/notes",[1:1:4:"+"],0,-40
SERIAL "cut"; OPEN (2)"public/notes"; OPEN (9,TIM=20)HQ$; CLOSE (9)
SETERR *PROCEED; RESTORE
FOR I=1 TO 3; READ_DATA A$,CUT$
PROCESS SERVER "HQ" OPEN HQ$; OPEN (1)"[rpc:HQ]notes"; SET_CHANNEL (1)IOL=LIST
OPEN PURGE (3)"cut"; PRINT (3)CUT$; CLOSE (3)
FOR J=1 TO 2
N$=""; ON I-1 GOSUB WRITES,INSERTS,CALLS
PRINT A$,ERR," ",KEL(2)
NEXT J
CLOSE (1); PROCESS SERVER "HQ" CLOSE
NEXT I
! => write 86 0001
! => write 86 0001
! => insert 86 0002
! => insert 86 0002
! => call 86 0003
! => call 86 0003
END
WRITES: WRITE (1)N$,A$; RETURN
INSERTS: INSERT (1); RETURN
CALLS: CALL "[rpc:HQ]note",A$; RETURN
LIST: IOLIST N$,A$
DATA "write","FW","insert","FW","call","$c"
