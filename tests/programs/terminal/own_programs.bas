! On a terminal without windows, programs in the library can replace the built-in questions of statements.
SHELL WAIT "cp -RLn $VLT_BUILD/library/. lib"
SHELL WAIT "$VLT_BUILD/vltwin -L:$PWD/lib asks 2>/dev/null"
! => Orders: Go on?
! => YES
! =>  100 [&File]
! => checked FO
! A window can also use these programs instead of message boxes.
SHELL WAIT "VLTTERM=window VLTUSER=/dev/null QT_QPA_PLATFORM=offscreen $VLT_BUILD/vltwin -L:$PWD/lib '-!I' asks 2>/dev/null"
! => Orders: Go on?
! => YES
