! What a class declares, and which code can access it.
DEF CLASS "Shape"
PROPERTY Name$,Sides GET ERR SET ERR
PROPERTY Label$="<"+Name$+">"
PROPERTY Area SET SetArea
PROPERTY Half=Sides/2 SET SetHalf
LOCAL Secret
METHOD Fill(Name$) Fill
METHOD Fill(S,A{ALL})
ENTER S,A{ALL}
Sides=S; A[1]=Sides*2; Secret=S+1
METHOD END
METHOD LOCAL Hidden() Hidden
METHOD Reveal()=Secret
METHOD Twice(N)=N*2+Sides
METHOD Any(*) Any
END_DEF
S=NEW("Shape")
S'Name$="Box"
PRINT S'Name$,S'Label$ ! => Box<Box>
DIM A[2]; S'Fill(4,A{ALL}); PRINT A[1] ! =>  8
S'Fill("Crate"); PRINT S'Name$,S'Reveal() ! => Crate 5
PRINT S'Twice(10) ! =>  24
S'Area=3; PRINT S'Area ! =>  30
S'Half=2; PRINT S'Half ! =>  2
PRINT S'Any(1,"a",2) ! =>  3
PRINT S'* ! => ANY(),AREA,FILL(),HALF,LABEL$,NAME$,REVEAL(),SIDES,TWICE(),
PRINT S'_TYPE$ ! => ANY(*),AREA,FILL(N,N{ALL}),FILL(S),HALF,LABEL$,NAME$,REVEAL(),SIDES,TWICE(N),
! Other code sees the current value of a property while a program has it as an argument.
DEF CLASS "Person" CREATE BORN
PROPERTY Name$,Age GET SET
METHOD Show(H) SHOWN
END_DEF
N$="Ann"; P=NEW("Person",N$); PRINT P'Name$,N$ ! => AnnAnn
P'Show(P); PRINT P'Name$ ! => AnnAnn
! => Eve
P'Age=7; PRINT P'Age ! =>  7
! A file that an object has opened for itself isn't available to others.
DEF CLASS "Book"
METHOD Begin() BEGINS
METHOD Line$() GIVES
END_DEF
SERIAL "lines"; OPEN LOCK (1)"lines"; PRINT (1)"first"; CLOSE (1)
B=NEW("Book"); B'Begin(); CLOSE
SELECT A$ FROM 5,ERR=*NEXT
PRINT ERR,B'Line$() ! =>  13first
! ERR= in a call also holds for errors in its arguments.
A=S'Twice(1/0,ERR=*NEXT); PRINT "not here"
PRINT ERR ! =>  40
! A missing name and arguments that don't fit are different errors.
SETERR *PROCEED
A=S'Secret; PRINT ERR ! =>  88
A=S'Sides; PRINT ERR ! =>  88
A=S'Hidden(); PRINT ERR ! =>  88
A=S'Nothing; PRINT ERR ! =>  88
A=S'Twice("x"); PRINT ERR ! =>  36
S'Label$="new"; PRINT ERR ! =>  88
N=55; A=N'Name; PRINT ERR ! =>  65
A=N'Name(FROM "Shape"); PRINT ERR ! =>  95
N=150000; A=N'Name; PRINT ERR ! =>  95
A=NEW("No such class"); PRINT ERR ! =>  90
STOP
BORN: ENTER Name$
RETURN
BEGINS: OPEN OBJECT (5)"lines"
RETURN
GIVES: READ (5)L$; RETURN L$
SHOWN: ENTER H
CALL "looks",Name$,H
RETURN
SETAREA: ENTER V
Area=V*10
RETURN
SETHALF: ENTER V
Sides=V*2
RETURN
FILL: ENTER Name$
RETURN
HIDDEN: RETURN
ANY: ENTER A,*,C
RETURN A+C
