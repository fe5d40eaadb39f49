! Security: untrusted text that is printed can't start programs, write files, watch the user or hide a question.
PREINPUT "no"; PRINT "Miller"+$1B6D780100007FFF$,; INPUT "? ",A$; PRINT A$  ! => Miller? no
SHELL WAIT "$VLT_BUILD/vltwin makes; touch changed; ls >before"
FOR I=1 TO 2
IF I=1 THEN T$="stream" ELSE T$="window"
SHELL WAIT "VLTTERM="+T$+" VLTUSER=/dev/null QT_QPA_PLATFORM=offscreen timeout 100 $VLT_BUILD/vltwin prints >/dev/null 2>&1"
OPEN (1)"printed"; READ (1)N; PRINT T$,N>9000; CLOSE (1); ERASE "printed"
! => stream 1
! => window 1
NEXT
SHELL WAIT "ls | diff before - >changed"
OPEN (1)"changed"; READ RECORD (1,SIZ=999,END=NOTHING)A$; PRINT A$
NOTHING: PRINT "nothing else has changed"                   ! => nothing else has changed
