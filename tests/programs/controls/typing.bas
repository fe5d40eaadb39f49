! terminals: window remote
! Typing into a tree item, and into the middle of a masked field.
! user: double 4,1
! user: type new
! user: key Enter
! user: click 40,0
! user: type 1231
! user: key Backspace
! user: type 02
! user: key Enter
LIST_BOX 32,@(0,0,30,8),OPT="e",SEP=";"; C=32; LIST_BOX LOAD 32,"a|b|c|"; C'Edit=1
MULTI_LINE 40,@(40,0,12,1),FORMAT="00/00/00"
OBTAIN @(0,20),K$; LIST_BOX READ 32,A$,E$; PRINT CTL,A$,E$ ! =>  32newC
OBTAIN @(0,20),K$; MULTI_LINE READ 40,A$; PRINT CTL,A$ ! =>  4012302

! A partly filled mask is written as it was read.
MULTI_LINE WRITE 40," 2 4"; MULTI_LINE READ 40,A$; PRINT A$ ! =>  2 4
