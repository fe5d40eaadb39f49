! not elsewhere: of an error there only its number comes back
! terminals: window
! Error 60 has the text of a chart or component that refuses. In a grid it says which cell is meant.
SETERR *PROCEED
GRID 10,@(0,0,60,12),FORMAT="[Article]20L [Price]10R"; G=10
GRID WRITE 10,3,-1,"Amount"; PRINT ERR,MSG(ERR)        ! =>  60The grid has no column 3
GRID WRITE 10,1,7,"Nut"; PRINT ERR,MSG(ERR)            ! =>  60The grid has no row 7
G'Column$="AMOUNT"; PRINT ERR,MSG(ERR)                 ! =>  60The grid has no column "AMOUNT"
G'Column$="PRICE"; PRINT G'Column                      ! =>  2
