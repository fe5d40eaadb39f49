! terminals: remote
! A program that is shown on another machine uses its own pictures, and the user's with [rmt].
DIRECTORY "office"
OPEN (3)"*bitmap*;WIDTH=1;LENGTH=1;DPI=60"
PRINT (3)'BRUSH'(1,"RED"),'RECTANGLE'(0,0,100,100),; SAVE FILE (3) TO "office/logo.png"; SAVE FILE (3) TO "red.png"
PRINT (3)'CS','BRUSH'(1,"BLUE"),'RECTANGLE'(0,0,100,100),; SAVE FILE (3) TO "logo.png"; SAVE FILE (3) TO "office/brand.jpg"
CHDIR "office"
BUTTON 1,@(2,12,20,4)="{logo.png}"; BUTTON 2,@(2,12,20,4)="{[rmt]red.png}"; BUTTON 3,@(2,12,20,4)="{[rmt]logo.png}"
FOR I=5 TO 6; LIST_BOX I,@(30,12,30,5),OPT="r",SEP=",",FORMAT="{}[Name]20"; NEXT I
LIST_BOX LOAD 5,"logo.png,Ann|"; LIST_BOX LOAD 6,"[rmt]logo.png,Ann|"; LIST_BOX 7,@(30,12,30,5),OPT="r",SEP=",",FORMAT="{}[Name]20"; LIST_BOX LOAD 7,"[rmt]red.png,Ann|"
FOR I=1 TO 7; IF I<>4 THEN SAVE CONTROL I,"c"+STR(I)+".png"
NEXT I
BUTTON 4,@(2,17,20,4)="{red.png}",ERR=MISSING
PRINT "not reached"
MISSING: PRINT ERR                                     ! =>  12
PRINT 'PICTURE'(200,0,360,160,"red.png",2),ERR=NONE; PRINT "not reached"
NONE: PRINT ERR                                        ! =>  12
PRINT 'PICTURE'(200,0,360,160,"[rmt]none.png",2),"What is printed behind it" ! => What is printed behind it
! A changed picture is sent again.
PRINT 'PICTURE'(200,0,360,160,"logo.png",2),; SAVE CONTROL 0,"4.png"
SAVE FILE (3) TO "logo.png"; PRINT 'PICTURE'(200,0,360,160,"logo.png",2),; SAVE CONTROL 0,"5.png"
! An invoice for the user's own printer contains the logo.
FOR I=1 TO 2; OPEN (4)"[rmt]"+MID("*pdf*   *winprt*",I*8-7,8)+";FILE=p"+STR(I)+".pdf"
PRINT (4)"Invoice",'PICTURE'(0,100,160,260,"brand.jpg",6),'PICTURE'(200,100,360,260,"#3",6),; CLOSE (4); NEXT I
CLOSE (3); BUTTON 8,@(2,17,20,4)="{#3}",ERR=CLOSED
PRINT "not reached"
CLOSED: PRINT ERR                                      ! =>  12
CHDIR ".."
SHELL WAIT "(for i in '1 2' '1 3' '5 7' '5 6'; do set $i; cmp -s c$1.png c$2.png; echo $?; done; cmp -s 4.png 5.png; echo $?; for i in 1 2; do pdfimages -list p$i.pdf | grep -c ' image '; done) >out"
OPEN (1)"out"; FOR I=1 TO 7; READ (1)A; PRINT A; NEXT I ! =>  0
                                 ! =>  1
                                 ! =>  0
                                 ! =>  1
                                 ! =>  1
                                 ! =>  2
                                 ! =>  2
