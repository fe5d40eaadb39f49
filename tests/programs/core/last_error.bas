! ERR and related variables keep their values for the error handler, even if an interrupt raises other errors meanwhile.
SETESC STOPPED; GOSUB HANDLED
! => at the label 127
! =>  40 70 40
SETESC 0; SETESC "stopped"; GOSUB HANDLED ! =>  40 70 40
GOTO CALLS
HANDLED: B=0; SETERR HANDLER; A=1/B
SETERR 0; RETURN
HANDLER: SHELL "(sleep .1; kill -INT $PPID) >/dev/null 2>&1 &"; WAIT 1
PRINT ERR,ERROR_LINE,ERR("Err"); B=1; RETRY
STOPPED: PRINT "at the label",ERR
X=NUM("y",ERR=*NEXT)
RETURN
! ERR= of the caller still learns where the called program has failed. Without ERR=, the error is that of the CALL.
CALLS: CALL "share",0,ERR=*NEXT
PRINT ERR,ERR("Stno")," ",ERR("Program") ! =>  40 20 share
CALL "share;leaves",ERR=*NEXT
PRINT ERR,ERR("Program")<>"share" ! =>  42 1
SETERR *PROCEED; CALL "share",0
PRINT ERR,ERR("Program")<>"share" ! =>  40 1
