! A program on another machine reads standard input from here, up to its end, and ends if its output is no longer read.
DEF FNTHERE$(P$)="VLTTERM=stream VLTSSH=$VLT_ROOT/tests/without_ssh $VLT_BUILD/vltwin ssh://me@here/$PWD/"+P$
SHELL WAIT "echo Ann | "+FNTHERE$("asks")
! => Name: hello Ann
! => Name: 
! => nobody types any more 2
SHELL WAIT FNTHERE$("endless")+" | head -1"             ! => more
SHELL WAIT "VLTINI=$VLT_ROOT/tests/without_ssh.ini "+FNTHERE$("twice")+" 2>&1 | head -1 | cut -d' ' -f1-8" ! => File not found or already exists: [rmt]new (error

! Messages of ssh can't change the terminal.
SHELL WAIT "VLTSSH=$PWD/complains script -qec '$VLT_BUILD/vltwin ssh://me@here/x' /dev/null </dev/null" ! => no ]0;new titleway[2J
