! terminals: window remote
! A program that has hidden the main window asks and shows its dialogues in the one that it has.
! user: answer No
! user: type 15
! user: key Enter
! user: file list.txt
SERIAL "list.txt"
PRINT 'MN22'(-1),'PANEL'(0,0,60,12,"Stock"),
MSGBOX "Delete all orders?","Stock","YESNO,?",A$; PRINT A$  ! => NO
PRINT 'DIALOGUE'(10,3,30,6,"Discount"),
INPUT "Percent: ",P                                         ! => Percent:
PRINT 'POP',P                                               ! =>  15
GET_FILE READ F$,"","Which?"; PRINT MID(F$,-8)                            ! => list.txt
