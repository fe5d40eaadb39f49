! A file name may lead to a library ([dll:]), and both may come from an untrusted source. A library is loaded only if no
! other user can change it, or if it is next to the program.
! root
SHELL WAIT "mkdir in; cp $VLT_BUILD/tests/libuser_library.so in/tool.so; cp in/tool.so tool.so; chmod 755 in"
F$="[dll:.\in\tool.so].csv"
SHELL WAIT "chown 64001 in/tool.so"; GOSUB TRY     ! => 13
SHELL WAIT "chown 0 in/tool.so"; GOSUB TRY         ! => 0
SHELL WAIT "chown 64001 in"; GOSUB TRY             ! => 13
SHELL WAIT "chown 0 in; chmod 777 in"; GOSUB TRY   ! => 13
SHELL WAIT "chmod 755 in; chmod 666 in/tool.so"; GOSUB TRY  ! => 13
F$="[dll:.\tool.so].csv"
SHELL WAIT "chown 64001 tool.so"; GOSUB TRY        ! => 13
SHELL WAIT "printf '%s\n' 'OPEN (1)""[dll:.\tool.so].csv""; PRINT 1' >beside.bas; $VLT_BUILD/vltwin beside.bas"  ! =>  1
! This library is next to the program only by its name.
SHELL WAIT "mkdir -p in/a/b; ln -s in/a/b deep; cp tool.so in/a; chown 64001 in/a/tool.so"
SHELL WAIT "printf '%s\n' 'OPEN (1,ERR=*NEXT)""[dll:.\deep\..\tool.so].csv""; END' 'PRINT ERR' >beside.bas"
SHELL WAIT "$VLT_BUILD/vltwin beside.bas"          ! =>  13
! A link to a database could have its driver loaded from anywhere.
SHELL WAIT "printf '%-256s' '[Vltlnk][odb];;connect={Driver=/no/driver.so}' >link; chmod 755 link; chown 64001 link"
OPEN (1,ERR=*NEXT)"link"; PRINT "not here"
PRINT STR(ERR); SHELL WAIT "chown 0 link"          ! => 13
OPEN (1,ERR=*NEXT)"link"; PRINT "not here"
PRINT STR(ERR)                                     ! => 15
END

TRY: OPEN (1,ERR=REFUSED)F$+".log"; CLOSE (1); PRINT "0"; RETURN
REFUSED: PRINT STR(ERR); RETURN
