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
