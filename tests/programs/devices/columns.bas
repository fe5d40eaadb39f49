! Each number on this page is its own distance from the left edge in points, on paper and in both kinds of PDF files.
N$="*winprt*;PAPERSIZE=9;FILE="
FOR K=1 TO 3
OPEN (1)N$+"p.pdf"
PRINT (1)'CPI'(10),"18",@(10),"90",@(70),"522"
FOR I=1 TO 3; PRINT (1)'CPI'(12),"18",@(I*7),STR(18+I*42),@(75),"468"; NEXT I
PRINT (1)'CPI'(17),"18",DIM(83),"378",@(120),"526",'CPI'(10)
PRINT (1)'CP',"18",DIM(58),"288",@(120),"558",'SP'
PRINT (1)'EP',"18",'SP',DIM(5),"83"

! Amounts end before the right edge of their box.
PRINT (1)'FONT'("Arial",-12),'TEXT'(0,320,800,400,"1,234.50","R"),'TEXT'(0,400,800,480,"7.50","R"),
! Lines break after the last word that fits. Lines that the box has no room for are omitted.
PRINT (1)'FONT'("Courier",-12),'TEXT'(0,480,74,536,"aaaa bbbb cccc","W")
CLOSE (1)
SHELL WAIT "sh places.sh >>out"
SET_PARAM 'HP'=K=1; N$="*pdf*;FORM=A4;FILE="
NEXT K
OPEN (1)"out"
SHOW: READ (1,END=SHOWN)A$; PRINT A$; GOTO SHOW
SHOWN: CLOSE (1)
                                 ! => 1,234.50 ends at 378
                                 ! => 20 numbers
                                 ! => 7.50 ends at 378
                                 ! => aaaa
                                 ! => bbbb
                                 ! => 1,234.50 ends at 377
                                 ! => 20 numbers
                                 ! => 7.50 ends at 376
                                 ! => aaaa
                                 ! => bbbb
                                 ! => 1,234.50 ends at 377
                                 ! => 20 numbers
                                 ! => 7.50 ends at 376
                                 ! => aaaa
                                 ! => bbbb
! Text that is printed after 'CR' keeps the word there. Wide pens can be dashed or dotted.
FOR I=0 TO 4; OPEN (3)"*bitmap*;WIDTH=3;LENGTH=1;DPI=100"
IF I<3 THEN PRINT (3)"Total",
IF I=1 THEN PRINT (3)'CR',"     ",
IF I=2 THEN PRINT (3)@(0),"     ",
IF I>2 THEN PRINT (3)'PEN'(I-1,4),'LINE'(0,50,300,50),
SAVE FILE (3) TO STR(I)+".bmp"; CLOSE (3); NEXT I
SHELL WAIT "cmp -s 0.bmp 1.bmp; echo $? >out; cmp -s 0.bmp 2.bmp; echo $? >>out; cmp -s 3.bmp 4.bmp; echo $? >>out"
OPEN (1)"out"; FOR I=1 TO 3; READ (1)A; PRINT A; NEXT; CLOSE (1) ! =>  0
                                 ! =>  1
                                 ! =>  1

! A file contains each picture once, also if it is used again after many others.
FOR I=1 TO 10; OPEN (3)"*bitmap*;WIDTH=1;LENGTH=1;DPI=50"; PRINT (3)I; SAVE FILE (3) TO STR(I)+".png"; CLOSE (3); NEXT I
OPEN (1)"*winprt*;FILE=p.pdf"; FOR I=0 TO 39; PRINT (1)'PICTURE'(0,0,160,160,STR(MOD(I,10)+1)+".png",6),'FF',; NEXT I; CLOSE (1)
SHELL WAIT "pdfimages -list p.pdf | tail -n +3 | awk '{print $11}' | sort -u | wc -l >out"
OPEN (1)"out"; READ (1)A; PRINT A; CLOSE (1)           ! =>  10
