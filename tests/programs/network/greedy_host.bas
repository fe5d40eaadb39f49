! A host that asks and asks, and takes no answers, does not fill the memory of the machine that shows its program.
SHELL WAIT "VLTSSH=$PWD/host timeout 60 $VLT_BUILD/vltwin ssh://me@here/x </dev/null >/dev/null 2>&1"
OPEN (1)"said"; READ (1)A$; PRINT A$                        ! => has to wait
