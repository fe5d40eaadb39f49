! Classes that are loaded from files of their own, with their parent classes.
A=NEW("Truck",3) ! => a truck with 3 axles
PRINT A'Drive$() ! => driving
PRINT A'Load,A'Describe$() ! =>  7Truck of7
DROP OBJECT A
! A class that was loaded on demand is removed with its last object; LOAD CLASS keeps it.
DROP CLASS "Truck",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  90
LOAD CLASS "Truck"
A=NEW("truck",2) ! => a truck with 2 axles
DROP OBJECT A
RENAME CLASS "Truck" TO "Lorry"
A=NEW("Lorry",1) ! => a truck with 1 axles
! A file that defines another class, one with an error, and one that requires itself
N=NEW("Other",ERR=*NEXT)
PRINT ERR ! =>  90
N=NEW("Mistake",ERR=*NEXT)
PRINT ERR ! =>  92
N=NEW("Circle",ERR=*NEXT)
PRINT ERR ! =>  94
! A class that is being defined is in use: a function after LIKE can't define it again.
DEF CLASS "Pickup"
LIKE FNPARENT$(1)
PROPERTY Seats
END_DEF
DEF FNPARENT$(N)
CALL "redefines",ERR=*NEXT
PRINT ERR ! =>  91
RETURN "Vehicle"
END_DEF
