! Prints an invoice with 12 items on each page: ./run examples/invoice.bas -ARG "*pdf*;FILE=invoice.pdf;FORM=A4"
! Without -ARG it creates the same PDF file. -ARG "*winprt*;Office" prints on paper, and -ARG "*bitmap*" saves the
! picture invoice.png.
TO$="*pdf*;FILE=invoice.pdf;FORM=A4"; TO$=ARG(1,ERR=*NEXT)
OPEN (1)TO$
PRINT (1)'FONT'("Arial",.85),'DF','CPI'(10),'LPI'(6),'+S',  ! Arial for all text that follows
PAGE=0; TOTAL=0; PRECISION 2
GOSUB LETTERHEAD
FOR I=1 TO 17
  COUNT=MOD(I*7,5)+1; PRICE=I*12.35; TOTAL=TOTAL+COUNT*PRICE
  PRINT (1)@(4),I:"##0",@(10),"Article ",STR(1000+I),
  PRINT (1)'JR',@(40),COUNT:"###0",@(50),PRICE:"##,##0.00",@(61),COUNT*PRICE:"-###,##0.00",'JL'
  IF MOD(I,12)=0 THEN PRINT (1)'FF',; GOSUB LETTERHEAD
NEXT I
PRINT (1)'LINE'(64,@Y(ROW(1)+.5),1152,@Y(ROW(1)+.5)),
PRINT (1)@(4,ROW(1)+1),'BB',"Total",'JR',@(61),TOTAL:"-###,##0.00",'JL','EB'
IF POS("*bitmap*"=TO$)=1 THEN SAVE FILE (1) TO "invoice.png"; CLOSE (1); END

! The account of a year is wide: it needs narrow characters, and a landscape page where the device has one (not *pdf*).
PRINT (1)'LM','FF','CP',@(4,3),"Your account",
FOR MONTH=1 TO 12; PRINT (1)@(13+MONTH*8,3),DTE(JUL(2026,MONTH,1):"%Ms"),@(9+MONTH*8,5),MONTH*17.5:"-##0.00",; NEXT MONTH
PRINT (1)@(4,5),"Paid"
CLOSE (1)
END

LETTERHEAD: PAGE=PAGE+1
PRINT (1)'OPTION'("BOOKMARK","Invoice 4711"+CHR(9)+"Page "+STR(PAGE))
PRINT (1)'PICTURE'(992,32,1152,192,"!Library",6),
PRINT (1)'FONT'("Arial",2,"B"),'TEXT'(64,64,"Miller & Sons, Books"),'FONT'("Arial",.85),
PRINT (1)@(4,9),"Mary Miller",@(55,9),"Invoice 4711"
PRINT (1)@(4,10),"12 High Street",@(55,10),"Page ",STR(PAGE)
PRINT (1)@(4,14),'BB',"No.",@(10),"Article",'JR',@(39),"Count",@(54),"Price",@(67),"Total",'JL','EB'
PRINT (1)'LINE'(64,@Y(15.5),1152,@Y(15.5)),@(4,16),
RETURN
