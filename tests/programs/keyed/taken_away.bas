! A program waits for a locked record, which is then removed. The next record gets its place in the file, and other
! programs that use it must not wait for this program.
KEYED "orders",4,0,-50; OPEN (1)"orders"; OPEN (2)"orders"; WRITE (2,KEY="A")1
SHELL "printf 'OPEN (1)$6F7264657273$; EXTRACT (1,KEY=$41$)N; SERIAL $54$; WAIT .3; REMOVE (1,KEY=$41$)\n' | $VLT_BUILD/vltwin"
NOTYET: WAIT .01; OPEN (9,ERR=NOTYET)"T"; CLOSE (9); ERASE "T"
EXTRACT (1,KEY=KEF(1,END=NONE),RETRY=9)N; PRINT "not here"
NONE: WRITE (2,KEY="B")0; X=TIMER(0)
FOR I=1 TO 100; EXTRACT (2,KEY="B")N; WRITE (2)N+1; NEXT I
READ (2,KEY="B")N; PRINT N,(TIMER(1)<3)  ! =>  100 1
