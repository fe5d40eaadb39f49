! terminals: window remote
! Message boxes and menus, answered by a user.
! user: answer Yes
! user: menu Save
! user: menu Quit
! user: key Escape
! user: menu B
! user: menu File/Open
! user: menu File/Close
! user: menu File/Exit
! user: menu File/Close
! user: file dialogs.txt
! user: file dialogs
! user: answer No
! user: file other
! user: file new.txt
! user: file new.txt
! user: answer OK
! user: file dialogs.txt
! user: file nowhere
! user: answer OK
! user: file folder
! user: file nowhere
! user: answer OK
! user: file "a" "b"
! user: file c
! user: answer Cancel
! user: answer Yes
! user: menu B
! user: screen over.png
MSGBOX "Go on?","Orders","YESNO,?,2",A$; PRINT A$       ! => YES
POPUP_MENU "#10[&Open,&Save,,&Quit=99]",N; PRINT N      ! =>  12
POPUP_MENU "[&Open,&Save,,&Quit=99]",N; PRINT N         ! =>  99
POPUP_MENU "[&Open]",N; PRINT N                         ! =>  0
! Colours are before menus and after items.
POPUP_MENU "FILL(CYAN),LEFT(GRAY),[{!File_open|!File}&Open=cFILL(RED),&B=7b]",N; PRINT N   ! =>  7
POPUP_MENU "[&File],F:[&Open]",P$; PRINT P$             ! => FO
MENU_BAR 100,"[&File,&Edit],F:[&Open=1,&Close,,E&xit=99]"
INPUT A$; PRINT CTL                                     ! =>  100
MENU_BAR READ A$; PRINT A$                              ! => FC
MENU_BAR READ A$; PRINT LEN(A$)                         ! =>  0
MENU_BAR DISABLE 99
! A disabled item can't be chosen.
INPUT A$; PRINT CTL                                     ! =>  100
GET_FILE READ F$,"","Which?"; PRINT F$(LEN(F$)-10)      ! => dialogs.txt
! An existing file is replaced only if the user agrees.
GET_FILE WRITE F$,"","As?","","txt"; PRINT F$(LEN(F$)-8)  ! => other.txt
! A file that a program opens may be new, one that it reads must exist.
GET_FILE F$,"","Which?"; PRINT F$(LEN(F$)-6)              ! => new.txt
GET_FILE READ F$,"","Which?"; PRINT F$(LEN(F$)-10)        ! => dialogs.txt
! If a name must exist, the user gets a message and can try again.
GET_FILE DIRECTORY F$,"","Where?"; PRINT F$(LEN(F$)-5)    ! => folder
GET_FILE READ LIST A$,F$,"Which?"; PRINT A$(LEN(A$)-9)    ! => folderŠa,b
! The dialog begins at the last choice.
F$+=PATH_MARK+"a"; GET_FILE F$,"","Which?"; PRINT F$(LEN(F$)-7)  ! => folder\c
MSGBOX "Save?","","CANCEL,TIM=60",A$; PRINT A$          ! => CANCEL
MSGBOX "Soon over?","","YESNO,TIM=0",A$; PRINT A$       ! => YES
POPUP_MENU "  [&A,&B]",N; PRINT N                       ! =>  2
MSGBOX "Soon over","","YESNO,TIM=1",A$; PRINT A$        ! => TIMEOUT

! An invalid menu changes nothing except for the menu bar, which becomes the standard one.
SETERR *PROCEED
MENU_BAR ON "FO,FZ"; PRINT ERR                          ! =>  11
MENU_BAR ON "QO"; PRINT ERR                             ! =>  65
MENU_BAR ON ""; PRINT ERR                               ! =>  46
MENU_BAR ON "#"; PRINT ERR                              ! =>  41
MENU_BAR 0,"[&A]"; PRINT ERR                            ! =>  41
MENU_BAR 100,"[&A],ABCDEFGHI:[&B]"; PRINT ERR           ! =>  87
MENU_BAR ON "FO"; PRINT ERR                             ! =>  65
MENU_BAR ON "H"; PRINT ERR                              ! =>  65
POPUP_MENU @(-1,0),"[&A]",N; PRINT ERR                  ! =>  41
POPUP_MENU "F=[&A]",N; PRINT ERR                        ! =>  87
POPUP_MENU "[&A],[&B]",N; PRINT ERR                     ! =>  87
POPUP_MENU "",N; PRINT ERR                              ! =>  87
POPUP_MENU "[{nowhere.png}&A]",N; PRINT ERR              ! =>  12
