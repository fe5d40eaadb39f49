! terminals: remote
! A page that a program prints on the user's machine is the same as one that it prints on its own.
FOR KIND=0 TO 2; EXECUTE "[rmt]SET_PARAM 'HP'="+STR(KIND>0); SET_PARAM 'HP'=KIND>0
NAME$="*pdf*;FORM=A4;FILE="; IF KIND=2 THEN NAME$="*winprt*;FILE="
FOR THERE=0 TO 1; WHERE$=""; IF THERE THEN WHERE$="[rmt]"
OPEN (1)WHERE$+NAME$+STR(THERE)+".pdf"
PRINT (1)"Delivery note",'LINE'(@X(2,1),@Y(3,1),@X(40,1),@Y(3,1)),'FRAME'(@X(2,1),@Y(5,1),@X(40,1),@Y(9,1),2,"Address")
PRINT (1)'PICTURE'(@X(2,1),@Y(10,1),@X(20,1),@Y(15,1),"!Calendar",6),@(4,20),"Bolts",
! The statement itself changes the place and the height of the lines by which it places its output.
PRINT (1)'L8','RECTANGLE'(@X(2),@Y(40),@X(40),@Y(44)),@(0,ROW(1)+2),"Thank you",@(COL(1)+9),"Mary",'LF',@(0,ROW(1)+2),
PRINT (1)'CPI'(15),'RECTANGLE'(0,0,TEXT_WIDTH("Mary",1),9); CLOSE (1); NEXT THERE
SHELL WAIT "for i in 0 1; do pdftoppm -r 100 $i.pdf $i; done; cmp 0-1.ppm 1-1.ppm && pdftotext 1.pdf - | grep -c 'Delivery note\|Address\|Bolts\|Thank you'"
NEXT KIND
                                 ! => 4
                                 ! => 4
                                 ! => 4
! A text file has no such lines, and it contains no output of the failed statement.
SERIAL "[rmt]notes.txt"; OPEN LOCK (1)"[rmt]notes.txt"; SETERR *PROCEED
PRINT (1)"half",@Y(3,1); PRINT ERR                          ! =>  13
PRINT (1)"whole",'LF',"Mary",@(COL(1)+3),ROW(1); CLOSE (1); OPEN (1)"notes.txt"; READ (1)A$; READ (1)B$; PRINT A$+B$ ! => wholeMary    1
