! A link file stands for another file. Untrusted text that begins like a link is read as text.
SET_PARAM 'DD'
KEYED "stock",[1:1:4],0,-100,OPT="1"; OPEN (1)"stock"; WRITE (1)"BOLT",1000; CLOSE (1)
SERIAL "wages"; OPEN LOCK (1)"wages"; PRINT (1)"Anna 4711"; CLOSE (1)
TAGS$="lnkdevapr"

! Each statement works on the text itself.
FOR I=1 TO 9 STEP 3
  SENT$="[Vlt"+TAGS$(I,3)+"]wages"+DIM(300)
  SERIAL "orders"; OPEN LOCK (1)"orders"; PRINT (1)SENT$; CLOSE (1)
  OPEN LOCK (1)"orders"; PRINT (1)"id >pwned #"; CLOSE (1)
  OPEN INPUT (1)"orders"; READ RECORD (1)A$; READ (1)B$; CLOSE (1)
  GOOD=GOOD+(A$=SENT$ AND B$="id >pwned #")
  SELECT RECORD A$ FROM "orders"; GOOD=GOOD+1; NEXT RECORD
  OPEN PURGE (1)"orders"; PRINT (1)SENT$; CLOSE (1)
  REFILE "orders"; OPEN (1)"orders"; READ (1,END=*NEXT)A$; GOOD=99
  CLOSE (1); ERASE "orders"
NEXT I
PRINT GOOD                           ! =>  9

! Without a line end, the text may be an old link: nothing is written anywhere.
FOR I=1 TO 9 STEP 3
  SERIAL "old"; OPEN LOCK (1)"old"; PRINT (1)"[Vlt"+TAGS$(I,3)+"]wages"+DIM(300),; CLOSE (1)
  OPEN (1,ERR=*NEXT)"old"
  E$=E$+STR(ERR); OPEN LOCK (1,ERR=*NEXT)"old"
  E$=E$+STR(ERR); OPEN PURGE (1,ERR=*NEXT)"old"
  E$=E$+STR(ERR); REFILE "old",ERR=*NEXT
  E$=E$+STR(ERR)+" "
  ERASE "old"
NEXT I
PRINT E$                             ! => 13131313 13131313 13131313
OPEN (1)"wages"; READ (1)A$; PRINT A$  ! => Anna 4711
CLOSE (1)

! An executable link leads to its file, also through eleven other links, but never to a library.
SERIAL "L0"; OPEN LOCK (1)"L0"; PRINT (1)"[Vltlnk]stock"+DIM(300),; CLOSE (1)
FOR I=1 TO 12
  SERIAL "L"+STR(I); OPEN LOCK (1)"L"+STR(I); PRINT (1)"[Vltlnk]L"+STR(I-1)+DIM(300); CLOSE (1)
NEXT I
SHELL WAIT "chmod u+x L*"
OPEN (1)"L10"; READ (1,KEY="BOLT")*,COUNT; PRINT COUNT  ! =>  1000
OPEN (2,ERR=*NEXT)"L12"
PRINT ERR                            ! =>  10
TRANSACTION BEGIN; WRITE (1)"BOLT",980; TRANSACTION RESTORE; CLOSE (1)
CALL "reads","L0",COUNT; PRINT COUNT  ! =>  1000
SERIAL "evil"; OPEN LOCK (1)"evil"; PRINT (1)"[Vltlnk][DLL:libc.so.6;abort]"+DIM(300); CLOSE (1)
SHELL WAIT "chmod +x evil"
OPEN (1,ERR=*NEXT)"evil"
PRINT ERR                            ! =>  13
