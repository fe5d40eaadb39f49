! The fields of a record (R.NAME$) belong to the string that was declared with them.
DIM CUST$:"NO:C(3),NAME:C(4)"; CUST$="001ANN "
CALL "own",CUST$; PRINT CUST$,"|",CUST.NAME$
! => 001ANN 
! => 001ANN 777
! => 001Bea |Bea 
DIM R$:"A:C(2),N:N(3)"; R$="ab  7"; GOSUB LOCALS; PRINT R$,R.N ! => ab  7 7
PRINT FNDEPTH$(3),R$                             ! => 3210ab  7
DIM %G$:"A:C(3),B:N(2)"; %G$="abc12"; CALL "shared"; PRINT %G$,G.B
! => abc12abc
! => new12 12
! A name that belonged to no record keeps its value.
L.B=2; DIM L$:IOLIST A$,B; L.A$="one"; PRINT L.B,LEN(L$) ! =>  2 6

! An object copies values, and keeps its own type of property.
DEF CLASS "Item" CREATE MK
PROPERTY Rec$,Name$,Price,M,Own$
METHOD Text$()=Rec$
METHOD First()=M[1]
METHOD Count() COUNTS
METHOD Lay() LAYS
METHOD Code$()=Own.CODE$
END_DEF
DIM I$:"CODE:C(3),NAME:C(5)"; I$="001Ann  "; N%=10; DIM V[3]; V[1]=7
H=NEW("Item",I$,I.NAME$,N%,V{ALL}); I$="002Bob  "
PRINT H'Rec$,"|",H'Text$(),"|",I$                ! => 001Ann  |001Ann  |002Bob  
H'Name$="Alexandra"; H'Price=2.75; PRINT H'Name$,H'Price ! => Alexandra 2.75
PRINT V[1],H'First(),H'Count(),H'First()         ! =>  7 7 8 8
H'Lay(); PRINT H'Own$,H'Code$()                  ! => own  4own
G=NEW(H); G'Own$="two  5"; PRINT H'Own$,G'Own$,G'Code$() ! => own  4two  5two
! Fields that are arrays are passed with their record to other programs, and return from them.
DIM O$:"NO:C(3),N[3]:N(2)"; O$="A01 1 2 3"; FOR I=1 TO 2; CALL "sums",O$,L$; NEXT I; PRINT O$,L.LAST[2] ! => A01 1 2 5 5
END
LOCALS: LOCAL DIM R$:"A:C(2),N:N(3)"; R$="xy  9"; RETURN
DEF FNDEPTH$(LOCAL D)
LOCAL DIM R$:"A:C(1)"; R.A$=STR(D)
IF D THEN LOCAL X$=FNDEPTH$(D-1); RETURN R.A$+X$
RETURN R.A$
END_DEF
MK: ENTER Rec$,Name$,Price,M{ALL}; EXIT
COUNTS: CALL "counts",M{ALL}; RETURN M[1]
LAYS: DIM Own$:"CODE:C(3),QTY:N(3)"; Own.CODE$="own"; Own.QTY=4; RETURN
