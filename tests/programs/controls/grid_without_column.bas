! not elsewhere: of an error there only its number comes back
! terminals: window
! The message of error 60 normally refers to charts and components. For a grid, it names the missing column or row.
SETERR *PROCEED
GRID 10,@(0,0,60,12),FORMAT="[Article]20L [Price]10R"; G=10
GRID WRITE 10,3,-1,"Amount"; PRINT ERR,MSG(ERR)        ! =>  60The grid has no column 3
GRID WRITE 10,1,7,"Nut"; PRINT ERR,MSG(ERR)            ! =>  60The grid has no row 7
G'Column$="AMOUNT"; PRINT ERR,MSG(ERR)                 ! =>  60The grid has no column "AMOUNT"
G'Column$="PRICE"; PRINT G'Column                      ! =>  2
