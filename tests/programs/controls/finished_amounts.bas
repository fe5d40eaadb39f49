! terminals: window remote
! Programs store the amounts that users see when they leave a field: also if the program has read it before the amount was
! complete, or has read and written the field between the last key and the Tab.
! user: type 2
! user: type ,
! user: type 5
! user: key Tab
! user: type -
! user: key Tab
! user: type 1
! user: type ,
! user: type 234
! user: type ,
! user: size 61,15
! user: type 567
! user: size 62,15
! user: key Tab
! user: key F4
PRINT 'PANEL'(1,1,60,14,"Order",OPT="Z"),
MULTI_LINE 10,@(2,2,12,1),FORMAT="#,##0",OPT="A"; MULTI_LINE 11,@(2,4,12,1),FORMAT="-##0.00",OPT="A"
MULTI_LINE 12,@(2,6,12,1),FORMAT="#,###,##0.00"; SET_FOCUS 10
REPEAT; OBTAIN @(0,11),K$; V=CTL; IF V=-1105 THEN W$=WINDOW_INFO(0)
IF V>9 THEN MULTI_LINE READ V,A$; PRINT V,": ",A$
FOR I=10 TO 12; F=I; F'Value$=F'Value$; NEXT
UNTIL V=4
! =>  10: 2
! =>  10: 2,
! =>  10: 2,5
! =>  10: 2
! =>  11: -
! =>  11: 
! =>  12: 1234567.00
