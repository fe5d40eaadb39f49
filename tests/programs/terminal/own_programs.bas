! On a terminal without windows programs of the site's library ask people, in place of the statements.
SHELL WAIT "cp -RLn $(dirname "+ARG(0)+")/library/. lib"
SHELL WAIT ARG(0)+" -L:$PWD/lib asks"
! => Orders: Go on?
! => YES
! =>  100 [&File]
! => checked FO
! A window may leave its boxes to them, too.
SHELL WAIT "VLTTERM=window VLTUSER=/dev/null QT_QPA_PLATFORM=offscreen "+ARG(0)+" -L:$PWD/lib '-!I' asks"
! => Orders: Go on?
! => YES
