! vltcheck suggests a repair command that works with any file name, and doesn't run parts of the name as commands.
N$="it's;touch ran"
KEYED N$,[1:1:6],0,-100; OPEN (1)N$
FOR I=1 TO 500; WRITE (1)STR(I:"000000"),"Anna"; NEXT I; CLOSE (1)
SHELL WAIT "printf '\377\377\377\377\377' | dd of=""it's;touch ran"" bs=1 seek=5000 conv=notrunc 2>errors"
SHELL WAIT "PATH=$VLT_BUILD:$PATH; vltcheck it* | sed -n 's/^To repair.*open: //p' >offered; sh offered >told"
SHELL WAIT "test ! -e ran && grep -c sound told >count"
OPEN (1)"count"; READ (1)N; PRINT N                         ! =>  1
