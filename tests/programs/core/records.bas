! Record strings: strings that consist of fields.
DIM R$:"code:C(6),price:N(8),note:C(*)"
R.CODE$="AB"; R.PRICE=12.5; R.NOTE$="fine"
PRINT LEN(R$)                        ! =>  19
R$=PAD("XYZ",6)+PAD("7.25",8)+"later"+$8A$
PRINT R.CODE$,"|",R.PRICE,"|",R.NOTE$  ! => XYZ   | 7.25|later
PRINT R$(1,3)                        ! => XYZ
R$(1,3)="abc"
PRINT R.CODE$                        ! => abc
DIM L$:IOLIST A$,B
L.A$="one"; L.B=2
PRINT HEX(L$)                        ! => 6F6E658A328A
DIM F$(5,"*"),G$[2](3)
PRINT F$,"|",G$[1],"|"               ! => *****|   |
A$="CABBAGE"; TRANSLATE A$,"xyz",65
PRINT A$                             ! => zxyyxGE
ASSIGN "Q$"="text","N"=5,"N"=N+1
PRINT Q$,N                           ! => text 6
ASSIGN R$,"CODE$"="new",R$,"PRICE"=2
PRINT R.CODE$,R.PRICE                ! => new    2
X=1; DIM X[3]; X[1]=7
CLEAR EXCEPT R$,X
PRINT R.CODE$,"|",X                  ! => new   | 1
CLEAR EXCEPT X,R$,R.CODE$            ! a record, and a field that goes with it
PRINT R.CODE$,"|",X                  ! => new   | 1
DIM ONCE$:"NO:C(2)"; ONCE$="ab"
CLEAR EXCEPT X,R$,ONCE$,ONCE.NO$; PRINT ONCE$        ! => ab
SETERR GONE; PRINT X[1]
GONE: SETERR *ESCAPE; PRINT "gone"     ! => gone
ASSIGN "bad name"=1,ERR=NAMED
NAMED: PRINT ERR ! =>  26
ASSIGN "N"="no",ERR=WRONG
WRONG: PRINT "not both"              ! => not both
