! terminals: window remote
! The context menu of a field has Cut, Copy and Paste along with the items of the program's own menu.
! user: right 8,4
! user: menu Paste
! user: right 8,4
! user: menu Second
! user: right 8,8
! user: menu Paste
! user: key Enter
CLIP_BOARD WRITE "ab"
MULTI_LINE 20,@(5,3,30,2),MENU=55
MULTI_LINE 30,@(5,8,30,1)
BUTTON 10,@(5,10,10,2)="&Go"
INPUT *; PRINT CTL                                 ! =>  55
POPUP_MENU "[&First,&Second]",N; PRINT N           ! =>  0
MULTI_LINE READ 20,A$; PRINT A$                    ! => ab
INPUT *; POPUP_MENU "-[&First,&Second]",N; PRINT N ! =>  2
WHILE CTL<>30; INPUT *; WEND                       ! the first field tells of its change too
MULTI_LINE READ 30,A$; PRINT A$                    ! => ab
