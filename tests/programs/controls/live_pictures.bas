! terminals: window remote
! A picture of a channel, in a window or on a button, follows what is drawn on the channel. It keeps its last state when
! the channel begins another page.
OPEN (3)"*bitmap*;WIDTH=1;LENGTH=1;DPI=50"
PRINT 'CURSOR'("OFF"),'PICTURE'(0,0,160,160,"#3",2),; BUTTON 1,@(20,0,10,4)="{#3}"
GOSUB TAKE_PICTURES
PRINT (3)'RECTANGLE'(20,20,140,140),; GOSUB TAKE_PICTURES
CLOSE (3); OPEN (3)"*bitmap*"; PRINT (3)"another page",; GOSUB TAKE_PICTURES
SHELL WAIT "(for n in 0 1; do cmp -s $n-1.png $n-2.png; echo $?; cmp -s $n-2.png $n-3.png; echo $?; done) >out"
OPEN (1)"out"; FOR I=1 TO 4; READ (1)A$; PRINT A$; NEXT ! => 1
                                 ! => 0
                                 ! => 1
                                 ! => 0
END
TAKE_PICTURES: N=N+1; SAVE CONTROL 0,"0-"+STR(N)+".png"; SAVE CONTROL 1,"1-"+STR(N)+".png"; RETURN
