! Processes transfer money between two files, and each stores its last transfer in a third one. Meanwhile they lock and
! purge files, call programs that open the same ones, and are killed at random moments.
FOR F=1 TO 2; N$="F"+STR(F); KEYED N$,8,0,-60,OPT="1"; OPEN (1)N$
FOR A=0 TO 9; WRITE (1,KEY=STR(A))100; NEXT A; CLOSE (1); NEXT F
FOR C=1 TO 9; KEYED "LAST"+STR(C),8,0,-60,OPT="1"; NEXT C
! Each process is killed and started again twice.
CLERK$="""$VLT_BUILD/vltwin"" clerk -ARG $c"
SHELL WAIT "for c in 1 2 3 4; do (for k in $((c*97)) $((c*61)) 0; do VLT_KILL_AT_WRITE=$k "+CLERK$+"; done) 2>/dev/null & done; wait"
! Files that were copied meanwhile to another folder are consistent, too, whichever file is opened first.
SHELL WAIT "mkdir copy; for c in 7 8 9; do (VLT_KILL_AT_WRITE=$((c*23)) "+CLERK$+"; :) 2>/dev/null; done; cp F1 F2 LAST* copy"
P$="copy/"; GOSUB COMPARE            ! => agree
P$=""; GOSUB COMPARE                 ! => agree
END
COMPARE:
OPEN (1)P$+"F2"; OPEN (2)P$+"F1"
SUM=0; DONE=0; FAULTS=0
FOR A=0 TO 9; READ (1,KEY=STR(A))X; READ (2,KEY=STR(A))Y; SUM=SUM+X+Y; DONE=DONE+X-100; NEXT A
FOR C=1 TO 9
N=0; READ (1,KEY="clerk"+STR(C),DOM=*NEXT)N
OPEN (3)P$+"LAST"+STR(C); K$=KEF(3,END=*NEXT); IF K$<>KEL(3) OR K$<>STR(N) THEN FAULTS=FAULTS+1
CLOSE (3); DONE=DONE-N; NEXT C
IF SUM=2000 AND DONE=0 AND FAULTS=0 THEN PRINT "agree" ELSE PRINT SUM,DONE,FAULTS
CLOSE; RETURN
