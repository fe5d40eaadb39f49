! A host that sends requests without reading the answers doesn't fill the memory of the user's machine.
SHELL WAIT "VLTSSH=$PWD/host timeout 60 $VLT_BUILD/vltwin ssh://me@here/x </dev/null >/dev/null 2>&1"
OPEN (1)"said"; READ (1)A$; PRINT A$                        ! => has to wait
