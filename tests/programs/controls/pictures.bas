! terminals: window remote
! SAVE CONTROL saves a picture of a control, also if the control is hidden.
BUTTON 1,@(0,0,10,2)="Save"
SAVE CONTROL 1,"a.png"; OPEN (1,RECORD_SIZE=1)"a.png"; READ RECORD (1,SIZ=24)A$; CLOSE (1)
W=INT(DEC(A$(17,4))/10); H=INT(DEC(A$(21,4))/2)
CHECK_BOX 2,@(0,3,12,1)="Paid"
LIST_BOX 3,@(0,5,20,4); LIST_BOX LOAD 3,"Ann|Ben|"
DROP_BOX 4,@(0,10,15,5)
MULTI_LINE 5,@(0,16,30,3),OPT="H"
VARLIST_BOX 6,@(40,0,20,6)
FOR C=1 TO 6
SAVE CONTROL C,"a.png"; OPEN (1,RECORD_SIZE=1)"a.png"; READ RECORD (1,SIZ=24)A$; CLOSE (1)
PRINT INT(DEC(A$(17,4))/W),INT(DEC(A$(21,4))/H+.2)
NEXT
! =>  10 2
! =>  12 1
! =>  20 4
! =>  15 1
! =>  30 3
! =>  20 6
