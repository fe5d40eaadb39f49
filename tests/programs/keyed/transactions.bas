! Changes of files in the newer format between TRANSACTION BEGIN and its end.
KEYED "K",5,0,20,OPT="1"
OPEN (70)"K"; WRITE (70,KEY="A")"first"

TRANSACTION BEGIN
WRITE (70,KEY="A")"second"; WRITE (70,KEY="B")"new"
CLOSE (70,ERR=KEPT)
KEPT: PRINT ERR                      ! =>  14
TRANSACTION RESTORE
READ (70,KEY="A")A$; PRINT A$,KEL(70)  ! => firstA

! Whoever ends in the middle of one has changed nothing, and says nothing about it.
SHELL WAIT "echo 'OPEN (1)$4B$; TRANSACTION BEGIN; REMOVE (1,KEY=$41$)' | $VLT_BUILD/vltwin"
PRINT KEF(70)                        ! => A

! What databases do with their changes is no matter of these files.
TRANSACTION AUTO OFF
WRITE (70,KEY="C")"at once"
CLOSE (70)
OPEN (1)"K"; PRINT KEL(1)            ! => C
