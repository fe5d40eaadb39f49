! What a call passes, and what comes back.
A=2.7; CALL "whole",A; PRINT A ! =>  2
A=2.7; CALL "byvalue",A; PRINT A ! =>  2.7
A=1; CALL "whole",(A); PRINT A ! =>  1
A$="Z"; CALL "twice",A$,A$; PRINT A$ ! => 1
DIM B[3]; B[2]=7.5; CALL "array",B{ALL}; PRINT B[2],B[3] ! =>  8 99
DIM C$[1:2]; C$[1]="one"; CALL "array;texts",C${ALL},C$[1]; PRINT C$[1],"|",C$[2] ! => one!|two
%G$="global"; CALL "global",%G$; PRINT %G$ ! => global, changed
CALL "skip",1,2,3 ! =>  3
! Too few, and of another kind
CALL "whole",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  36
CALL "whole","text",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  36
! ENTER alone shares the variables; PERFORM lends them.
X=5; CALL "share"; PRINT X ! =>  6
PERFORM "lent"; PRINT X,Y$ ! =>  7made there
CALL "nothing.here",ERR=*NEXT
PRINT ERR ! =>  12
CALL "whole;nolabel",ERR=*NEXT
PRINT ERR ! =>  55
! A record comes with its fields, and goes back with them.
DIM R$:"CODE:C(3),QTY:N(3)"; R$="ABC007"
CALL "record",R$; PRINT R$,R.QTY ! => ABC  7
! => XYZ  9 9
CALL "record;copy",R$,R$; PRINT R$ ! => XYZ  9XYZ  9
! => XYZ  9
! An array that is passed twice arrives once by reference and once as a copy.
DIM D[2]; D[1]=7; CALL "array;both",D{ALL},D{ALL}; PRINT D[1] ! =>  7 5
! =>  7
! What comes back into whole numbers has no decimals.
DIM W%[1]; CALL "array;decimals",W%{ALL}; PRINT W%[1] ! =>  2
