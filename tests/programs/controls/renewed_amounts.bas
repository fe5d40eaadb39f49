! terminals: window remote
! A form reads and writes its fields, and sets their format, while the user types. They store the same amounts as without
! that, even if the user leaves a field by a button that only signals. A field that the program clears is empty, also if
! it contained a 0.
! user: type 1234
! user: key Shift+Home
! user: size 61,15
! user: key Tab
! user: type -
! user: size 62,15
! user: type 5
! user: key Tab
! user: type 1234
! user: click 4,10
! user: key Tab
! user: type 3
! user: type 0
! user: type 7
! user: key F4
PRINT 'PANEL'(1,1,60,14,"Order",OPT="Z"),
FOR I=10 TO 12; MULTI_LINE I,@(2,2*I-18,12,1),FORMAT="##0.00",OPT="I"; NEXT
BUTTON 20,@(2,8,10,2)="&Help"; B=20; B'SignalOnly=1; MULTI_LINE 13,@(20,2,4,1),FORMAT="0",OPT="A"; SET_FOCUS 10
REPEAT; OBTAIN @(0,11),K$; V=CTL; IF V=-1105 THEN W$=WINDOW_INFO(0)
FOR I=10 TO 12; F=I; F'Fmt$=F'Fmt$; F'Value=F'Value; MULTI_LINE READ I,A$; MULTI_LINE WRITE I,A$; NEXT
IF V=13 THEN MULTI_LINE READ 13,A$; MULTI_LINE WRITE 13,""; PRINT "digit ",A$
! => digit 3
! => digit 0
! => digit 7
UNTIL V=4
FOR I=10 TO 12; MULTI_LINE READ I,A$; PRINT I,": ",A$; NEXT
! =>  10: 12.34
! =>  11: 
! =>  12: 12.34
