! Objects that are destroyed while an error is raised: their delete methods run first, and then the program continues with
! its state unchanged.
DEF CLASS "Order" CREATE MK DELETE BYE
METHOD Run() RUNS
END_DEF
TOTAL=100; N$="Ann"
FOR I=1 TO 2; O=NEW("Order",-1,ERR=REFUSED); PRINT "not here"
REFUSED: PRINT "refused",ERR; NEXT I
! => bye
! => refused 41
! => bye
! => refused 41
O=NEW("Order",1/0,ERR=*NEXT); PRINT "not here"
PRINT ERR,TOTAL,N$ ! => bye
! =>  40 100Ann
! Other code drops an object whose method then fails.
%A=NEW("Order"); SETERR DROPPED; N=%A'Run(); PRINT "not here"
! => bye
DROPPED: SETERR 0; PRINT ERR,TOTAL ! =>  41 100

! A long chain of objects is destroyed at once, and methods can be called along its whole length.
DEF CLASS "Node" DELETE COUNTS
PROPERTY Next OBJECT
METHOD Len() LENS
END_DEF
FOR I=1 TO 35000; G=NEW("Node"); G'Next=H; H=G; NEXT I
DROP OBJECT H; PRINT %N ! =>  35000
! The same holds if the delete methods drop the next object themselves, deeper than calls can be nested.
DEF CLASS "Link" DELETE PASSES
PROPERTY Next
END_DEF
%N=0; H=0; FOR I=1 TO 20000; G=NEW("Link"); G'Next=H; H=G; NEXT I
DROP OBJECT H; PRINT %N ! =>  20000
H=0; FOR I=1 TO 300; G=NEW("Node"); G'Next=H; H=G; NEXT I
PRINT H'Len() ! =>  300
! QUIT in the delete method of such an object ends the program. Code that runs after that may use QUIT again.
KEYED "stock",5,0,50; OPEN (1)"stock"; SET_CHANNEL (1)PROGRAM "closes"
%QUITS=1; LAST=NEW("Order"); %A=NEW("Order"); N=%A'Run(); PRINT "not here"
! => bye
! => closing
! => bye
END
MK: ENTER N,ERR=*NEXT; IF N<0 THEN EXIT 41
EXIT
BYE: PRINT "bye"; IF %QUITS THEN QUIT
EXIT
RUNS: CALL "drops"; IF %QUITS THEN RETURN 3
EXIT 41
COUNTS: %N=%N+1; EXIT
PASSES: %N=%N+1; IF Next THEN DROP OBJECT Next
EXIT
LENS: IF Next=0 THEN RETURN 1
RETURN 1+Next'Len()
