! A host sends a window what a program with every kind of control does, then the same at random, spoiled: the window lives,
! and nothing has changed in the folder that it was started in.
SHELL WAIT "mkdir desk; yes 'answer No' | head -100000 >person"
SHELL WAIT "cd desk; VLTSSH=$PWD/../host.py VLTTERM=window VLTUSER=../person QT_QPA_PLATFORM=offscreen $VLT_BUILD/vltwin ssh://me@office/$PWD/../form >/dev/null; (echo $?; ls -A | wc -l) >../out"
OPEN (1)"said"; READ (1)A$; PRINT A$                    ! => all sent
OPEN (2)"out"; READ (2)A; READ (2)B; PRINT A,B          ! =>  0 0
