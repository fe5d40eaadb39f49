! A host sends a window the data of a program with every kind of control, then the same data with random damage. The
! window doesn't crash, and nothing changes in its folder.
SHELL WAIT "mkdir desk; yes 'answer No' | head -100000 >person"
SHELL WAIT "cd desk; VLTSSH=$PWD/../host.py VLTTERM=window VLTUSER=../person QT_QPA_PLATFORM=offscreen $VLT_BUILD/vltwin ssh://me@office/$PWD/../form >/dev/null; (echo $?; ls -A | wc -l) >../out"
OPEN (1)"said"; READ (1)A$; PRINT A$                    ! => all sent
OPEN (2)"out"; READ (2)A; READ (2)B; PRINT A,B          ! =>  0 0
! The same in a text terminal, where the user answers each question by Escape
SHELL WAIT "rm said; cd desk; VLTSSH=$PWD/../host.py ../person.py escape $VLT_BUILD/vltwin ssh://me@office/$PWD/../form; (echo $?; ls -A | wc -l) >../out"
OPEN (3)"said"; READ (3)A$; PRINT A$                    ! => all sent
OPEN (4)"out"; READ (4)A; READ (4)B; PRINT A,B          ! =>  0 0
! If a host ignores Ctrl+C, pressing it seven times and answering Yes leaves the program.
SHELL WAIT "VLTSSH=$PWD/deaf.py timeout 30 ./person.py 'ctrl-c ctrl-c ctrl-c ctrl-c ctrl-c ctrl-c ctrl-c,left enter' $VLT_BUILD/vltwin ssh://me@office/form; echo $? >left"
OPEN (5)"left"; READ (5)A; PRINT A                      ! =>  143
