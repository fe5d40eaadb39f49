! vltcheck suggests a repair command that works with any file name, and doesn't run parts of the name as commands.
N$="it's;touch ran"
KEYED N$,[1:1:6],0,-100; OPEN (1)N$
FOR I=1 TO 500; WRITE (1)STR(I:"000000"),"Anna"; NEXT I; CLOSE (1)
SHELL WAIT "printf '\377\377\377\377\377' | dd of=""it's;touch ran"" bs=1 seek=5000 conv=notrunc 2>errors"
SHELL WAIT "PATH=$VLT_BUILD:$PATH; vltcheck it* | sed -n 's/^To repair.*open: //p' >offered; sh offered >told"
SHELL WAIT "test ! -e ran && grep -c sound told >count"
OPEN (1)"count"; READ (1)N; PRINT N                         ! =>  1

! Records that have grown lie elsewhere. If the block is damaged in which they began, the repair still finds them.
CLOSE (1); N=0; KEYED "grown",[1:1:6],0,-200; OPEN (1)"grown"
FOR I=1 TO 500; WRITE (1)STR(I:"000000"),"Anna"; NEXT I
FOR I=1 TO 500; WRITE (1)STR(I:"000000"),"Anna",DIM(150,"x"); NEXT I; CLOSE (1)
SHELL WAIT "printf '\377\377\377\377\377' | dd of=grown bs=1 seek=2560 conv=notrunc 2>errors"
SHELL WAIT "$VLT_BUILD/vltcheck -r grown >told"
OPEN (1)"grown"; SELECT NO$,NAME$,MORE$ FROM 1 BEGIN ""
N++; IF NAME$<>"Anna" OR MORE$<>DIM(150,"x") THEN PRINT NO$,NAME$,MORE$
NEXT RECORD
PRINT N<500,N>490                                           ! =>  1 1

! Earlier versions also make records here that are longer than the record size. They have several pieces. The repair keeps
! those records, and takes no piece for a record of its own.
CLOSE (1); N=0; LONG=0; KEYED "long",4,0,-60,BSZ=1,OPT="0X"; OPEN (1)"long"
FOR I=1 TO 200; WRITE (1,KEY=STR(I:"0000"))"Anna"; NEXT I
FOR I=1 TO 200 STEP 3; WRITE (1,KEY=STR(I:"0000"))"Anna",DIM(135,"x"); NEXT I; CLOSE (1)
SHELL WAIT "printf '\050' | dd of=long bs=1 seek=255 conv=notrunc 2>errors"                 ! no option X, but a limit
SHELL WAIT "printf '\377\377\377\377\377' | dd of=long bs=1 seek=1536 conv=notrunc 2>errors"
SHELL WAIT "$VLT_BUILD/vltcheck -r long >told"
OPEN (1)"long"; SELECT NAME$,MORE$ FROM 1 BEGIN ""
N++; IF MORE$=DIM(135,"x") THEN LONG++
IF NAME$<>"Anna" THEN PRINT KEC(1),NAME$,MORE$
NEXT RECORD
PRINT N,LONG                                                ! =>  134 45
