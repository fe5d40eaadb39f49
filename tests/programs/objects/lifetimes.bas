! An object exists as long as it has references or one of its methods runs.
DEF CLASS "Thing" CREATE Make DELETE Unmake
PROPERTY Name$,Held OBJECT
METHOD Drop(H) DropIt
METHOD AskToDrop(Other) AskToDrop
END_DEF
A=NEW("Thing","a"); B=NEW("Thing","b")
PRINT REFERENCE(A),REFERENCE(ADD A),REFERENCE(DROP A) ! =>  1 2 1
! An object property holds what is stored in it: it goes with its owner.
A'Held=B; DROP OBJECT A ! => gone: a
! => gone: b
B=REFERENCE(B,ERR=*NEXT)
PRINT ERR ! =>  95
! A copy has its own values and runs no create method.
A=NEW("Thing","first"); C=NEW(A); C'Name$="second"
PRINT A'Name$,C'Name$ ! => firstsecond
DROP OBJECT C ! => gone: second
! A method cannot drop its own object, and what it lets go in other ways stays for it.
A'Drop(A) ! =>  91
! => still here: first
B=NEW("Thing","other")
A'Held=B; B'Held=A
B'Drop(A) ! => gone: first
! =>  0
! => still here: other
! Somebody whom it calls can drop it: it goes when the method ends.
A=NEW("Thing","asker"); B'Held=0
A'AskToDrop(B) ! =>  0
! => still here: other
! => and here: asker
! => gone: asker
! One object for all
DEF CLASS "One" UNIQUE
END_DEF
A=NEW("One"); B=NEW("One"); PRINT A=B,REFERENCE(A) ! =>  1 2
! The object that it is made of is the first one that misses a create method.
DEF CLASS "Node"
END_DEF
A=NEW("Node",NEW("Node")); PRINT REFERENCE(A) ! =>  1
! The create method of a parent runs only with ALWAYS, and then first.
DEF CLASS "Quiet" CREATE SayQuiet
END_DEF
DEF CLASS "Loud" CREATE SayLoud ALWAYS
END_DEF
DEF CLASS "Child" CREATE SayChild
LIKE "Quiet","Loud"
END_DEF
A=NEW("Child",5) ! => loud 5
! => child 5
! One that fails leaves no object.
DEF CLASS "Failing" CREATE Fails
END_DEF
N=NEW("Failing",ERR=*NEXT)
PRINT ERR ! =>  40
! A class in use stays.
DROP CLASS "Child",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  91
DROP OBJECT A; DROP CLASS "Child"
DROP CLASS "Child",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  90
! An endless recursion is an error long before the stack ends.
DEF CLASS "Endless" CREATE Endless
END_DEF
N=NEW("Endless",ERR=*NEXT)
PRINT ERR ! =>  30
! What is left at the end gets to run its delete method.
A=NEW("Thing","the last one") ! => gone: other
! => gone: the last one
STOP
MAKE: ENTER Name$
RETURN
UNMAKE: PRINT "gone: ",Name$
RETURN
DROPIT: ENTER H
E=0; DROP OBJECT H,ERR=DROPERR
GOTO DROPPED
DROPERR: E=ERR
DROPPED: PRINT E
PRINT "still here: ",Name$
RETURN
ASKTODROP: ENTER OTHER
OTHER'Drop(_OBJ)
PRINT "and here: ",Name$
RETURN
SAYQUIET: PRINT "quiet"; RETURN
SAYLOUD: ENTER N; PRINT "loud",N; RETURN
SAYCHILD: ENTER N; PRINT "child",N; RETURN
FAILS: A=1/0; RETURN
ENDLESS: A=NEW("Endless"); RETURN
