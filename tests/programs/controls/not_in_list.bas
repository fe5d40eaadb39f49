! not elsewhere: of an error there only its number comes back
! The message of error 11 normally refers to a missing record. For a list, it explains what is missing there.
SETERR *PROCEED
C=5; LIST_BOX 5,@(0,0,20,5); LIST_BOX LOAD 5,"Bolt|Nut|"
A$=C'Value$; PRINT ERR,MSG(ERR)                    ! =>  11Nothing is selected in this list
C'Value$=""; PRINT ERR,MSG(ERR)                    ! =>  11This list has no empty item; the number 0 selects none
LIST_BOX WRITE 5,"Nail"; PRINT ERR,MSG(ERR)        ! =>  11This list has no item "Nail"
C=6; LIST_BOX 6,@(0,0,20,5),OPT="e",SEP="/"; LIST_BOX LOAD 6,0,"Articles/Bolts"
LIST_BOX READ 6,A$; PRINT ERR,MSG(ERR)             ! =>  11Nothing is selected in this list
LIST_BOX WRITE 6,"Articles/Nuts"; PRINT ERR,MSG(ERR) ! =>  11This list has no item "Articles/Nuts"
