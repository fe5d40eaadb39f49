! terminals: script window remote
! Controls above line 0 are in the tool bar, and those on line -2 in the message bar.
SETERR *PROCEED
BUTTON 10,@(0,-1,8,1)="&Save"; C=10; PRINT C'Line,C'Visible ! => -1 1
DROP_BOX 11,@(10,-1,12,5); DROP_BOX LOAD 11,"one|two|"; DROP_BOX WRITE 11,"two"; DROP_BOX READ 11,N; PRINT N ! =>  2
BUTTON 12,@(0,-2,8,1)="&Help"; PRINT ERR           ! =>  0
BUTTON 13,@(75,-2,8,1)="Far"; PRINT ERR            ! =>  29
LIST_BOX 13,@(0,-2,8,1); PRINT ERR                 ! =>  29
PREINPUT 10; OBTAIN K$; PRINT CTL                  ! =>  10
BUTTON REMOVE 10; BUTTON READ 10,A$; PRINT ERR     ! =>  65
