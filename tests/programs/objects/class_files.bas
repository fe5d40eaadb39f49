! Classes that are loaded from files of their own, with their parent classes.
A=NEW("Truck",3) ! => a truck with 3 axles
PRINT A'Drive$() ! => driving
PRINT A'Load,A'Describe$() ! =>  7Truck of7
DROP OBJECT A
! Loaded on demand, they go with their last object; LOAD CLASS keeps one.
DROP CLASS "Truck",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  90
LOAD CLASS "Truck"
A=NEW("truck",2) ! => a truck with 2 axles
DROP OBJECT A
RENAME CLASS "Truck" TO "Lorry"
A=NEW("Lorry",1) ! => a truck with 1 axles
! A file that defines another class, one with a mistake, and one that needs itself
N=NEW("Other",ERR=*NEXT)
PRINT ERR ! =>  90
N=NEW("Mistake",ERR=*NEXT)
PRINT ERR ! =>  92
N=NEW("Circle",ERR=*NEXT)
PRINT ERR ! =>  94
! One that is being defined is in use: a function behind LIKE can't define it anew.
DEF CLASS "Pickup"
LIKE FNPARENT$(1)
PROPERTY Seats
END_DEF
DEF FNPARENT$(N)
CALL "redefines",ERR=*NEXT
PRINT ERR ! =>  91
RETURN "Vehicle"
END_DEF
