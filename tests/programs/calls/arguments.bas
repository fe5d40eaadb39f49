! Arguments of CALL: how they are passed, and what comes back.
A=2.7; CALL "whole",A; PRINT A ! =>  2
A=2.7; CALL "byvalue",A; PRINT A ! =>  2.7
A=1; CALL "whole",(A); PRINT A ! =>  1
A$="Z"; CALL "twice",A$,A$; PRINT A$ ! => 1
DIM B[3]; B[2]=7.5; CALL "array",B{ALL}; PRINT B[2],B[3] ! =>  8 99
DIM C$[1:2]; C$[1]="one"; CALL "array;texts",C${ALL},C$[1]; PRINT C$[1],"|",C$[2] ! => one!|two
%G$="global"; CALL "global",%G$; PRINT %G$ ! => global, changed
CALL "skip",1,2,3 ! =>  3
! Too few arguments, and arguments of another type
CALL "whole",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  36
CALL "whole","text",ERR=*NEXT; PRINT "not here"
PRINT ERR ! =>  36
! ENTER without names shares the caller's variables; PERFORM lends them.
X=5; CALL "share"; PRINT X ! =>  6
PERFORM "lent"; PRINT X,Y$ ! =>  7made there
CALL "nothing.here",ERR=*NEXT
PRINT ERR ! =>  12
CALL "whole;nolabel",ERR=*NEXT
PRINT ERR ! =>  55
! A record is passed with its fields, and returned with them.
DIM R$:"CODE:C(3),QTY:N(3)"; R$="ABC007"
CALL "record",R$; PRINT R$,R.QTY ! => ABC  7
! => XYZ  9 9
CALL "record;copy",R$,R$; PRINT R$ ! => XYZ  9XYZ  9
! => XYZ  9
! An array that is passed twice arrives once by reference and once as a copy.
DIM D[2]; D[1]=7; CALL "array;both",D{ALL},D{ALL}; PRINT D[1] ! =>  7 5
! =>  7
! Values that return to integer variables lose their decimals.
DIM W%[1]; CALL "array;decimals",W%{ALL}; PRINT W%[1], ! =>  2 2
X%=1; CALL "array;decimal",X%; PRINT X%
! A field is passed next to its record, both with their values and lengths.
DIM F$:"K:C(3),N[2]:N(2)"; F$="abc 1 2"
CALL "record;field",F.K$,F.N{ALL},F$ ! => abc 1|abc 1 2
PRINT F.K$,"|",F$ ! => abc|abc 1 2
! A variable that ENTER has received under the name of a field returns its value, also if the record is created later.
X$="one"; DIM V[2]; V[1]=4
CALL "record;late",X$,V{ALL}; PRINT X$,V[1] ! => new 5
CALL "record;fields",X$,V{ALL},F$; PRINT X$,V[1],"|",F$ ! => xyz 7|xyz 7 2
! CLEAR in a called program first returns the caller's values. With EXCEPT, the program keeps them, too.
X$="one"; V[1]=4
CALL "array;clears",V{ALL},X$; PRINT X$,V[1] ! =>  4one
! => one 4
X$="one"; CALL "record;clears",X$; PRINT X$ ! => new
CALL "record;after",(X$),F.K$,F$; PRINT F$ ! => two 7 2
! If a record doesn't fit, the called program gets an error at its end. It can correct the record then; otherwise the
! caller's record stays unchanged.
DIM S$:"NO:C(4),QTY:N(3)"; S.QTY=12
DATA "EXIT","EXIT 77","A=1/0","LOCAL S$; EXIT","S.QTY=5"
WHILE H$<>"S.QTY=5"
READ_DATA H$; CALL "full",S$,H$,ERR=*NEXT; PRINT "returned",
PRINT ERR,S.QTY
WEND
! =>  43 12
! =>  77 12
! =>  40 12
! =>  43 12
! => returned 43 5
CALL "full;corrects",S$; PRINT S.QTY ! =>  77
CALL "full;text",S$,ERR=*NEXT
PRINT ERR,S.QTY ! =>  26 77
DEF CLASS "Stock"
METHOD Take(S$) TAKES
END_DEF
S=NEW("Stock"); N=S'Take(S$,ERR=*NEXT)
PRINT ERR,S.QTY ! =>  43 77
END
TAKES: ENTER S$
S.QTY=5000; RETURN 1
