! An object exists as long as it has references or one of its methods runs.
DEF CLASS "Thing" CREATE Make DELETE Unmake
PROPERTY Name$,Held OBJECT
METHOD Drop(H) DropIt
METHOD AskToDrop(Other) AskToDrop
END_DEF
A=NEW("Thing","a"); B=NEW("Thing","b")
PRINT REFERENCE(A),REFERENCE(ADD A),REFERENCE(DROP A) ! =>  1 2 1
! An object property owns the object that is stored in it: both are destroyed together.
A'Held=B; DROP OBJECT A ! => gone: a
! => gone: b
B=REFERENCE(B,ERR=*NEXT)
PRINT ERR ! =>  95
! A copy has its own values and runs no create method.
A=NEW("Thing","first"); C=NEW(A); C'Name$="second"
PRINT A'Name$,C'Name$ ! => firstsecond
DROP OBJECT C ! => gone: second
! A method can't drop its own object. If it releases the object in other ways, the object stays until the method ends.
A'Drop(A) ! =>  91
! => still here: first
B=NEW("Thing","other")
A'Held=B; B'Held=A
B'Drop(A) ! => gone: first
! =>  0
! => still here: other
! Code that the method calls can drop the object: it is destroyed when the method ends.
A=NEW("Thing","asker"); B'Held=0
A'AskToDrop(B) ! =>  0
! => still here: other
! => and here: asker
! => gone: asker
! One object for all (UNIQUE)
DEF CLASS "One" UNIQUE
END_DEF
A=NEW("One"); B=NEW("One"); PRINT A=B,REFERENCE(A) ! =>  1 2
! NEW with an object as its argument, for a class without a create method
DEF CLASS "Node"
END_DEF
A=NEW("Node",NEW("Node")); PRINT REFERENCE(A) ! =>  1
! The create method of a parent class runs only with ALWAYS, and then first.
DEF CLASS "Quiet" CREATE SayQuiet
END_DEF
DEF CLASS "Loud" CREATE SayLoud ALWAYS
END_DEF
DEF CLASS "Child" CREATE SayChild
LIKE "Quiet","Loud"
END_DEF
A=NEW("Child",5) ! => loud 5
! => child 5
! If the create method fails, there is no object.
DEF CLASS "Failing" CREATE Fails
END_DEF
N=NEW("Failing",ERR=*NEXT)
PRINT ERR ! =>  40
! A class can't be dropped while it is in use.
DROP CLASS "Child",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  91
DROP OBJECT A; DROP CLASS "Child"
DROP CLASS "Child",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  90
! Endless recursion is an error long before the stack overflows.
DEF CLASS "Endless" CREATE Endless
END_DEF
N=NEW("Endless",ERR=*NEXT)
PRINT ERR ! =>  30
! At the end of the program, the delete methods of the remaining objects run.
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
