! terminals: window remote
! If a program has hidden the main window, its questions and dialogs appear in the window that it has.
! user: answer No
! user: type 15
! user: key Enter
! user: file list.txt
SERIAL "list.txt"
PRINT 'MN22'(-1),'MN22'(-2),'PANEL'(0,0,60,12,"Stock"),
MSGBOX "Delete all orders?","Stock","YESNO,?",A$; PRINT A$  ! => NO
PRINT 'DIALOGUE'(10,3,30,6,"Discount"),
SAVE CONTROL 0,"seen.bmp"; OPEN (1)"seen.bmp"; READ RECORD (1,SIZ=26)A$; CLOSE (1); P$=POINTER_STATUS
PRINT DEC(A$(20,1)+A$(19,1))/ASC(P$(10,1))                  ! =>  60
INPUT "Percent: ",P                                         ! => Percent:
PRINT 'POP',P                                               ! =>  15
GET_FILE READ F$,"","Which?"; PRINT MID(F$,-8)                            ! => list.txt
