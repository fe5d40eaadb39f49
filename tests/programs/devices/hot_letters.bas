! The & before a shortcut letter isn't drawn and has no width. Without FONT=, the current font decides if & has this role.
DIM P$[4]; P$[1]="*bitmap*",P$[2]="*winprt*;FILE=a.pdf",P$[3]="*pdf*;FILE=b.pdf",P$[4]="*pdf*;FILE=c.pdf"
FOR I=1 TO 4
SET_PARAM 'HP'=I<4
OPEN (1)P$[I]
T=TEXT_WIDTH("Total",1,FONT="Arial,1")
PRINT T>0,TEXT_WIDTH("&Total",1,FONT="Arial,1,&")=T,TEXT_WIDTH("&Total",1,FONT="Arial,1")>T,
PRINT (1)'FONT'("Arial,1,&"),
PRINT TEXT_WIDTH("&Total",1)=TEXT_WIDTH("Total",1)
CLOSE (1); NEXT I
! =>  1 1 1 1
! =>  1 1 1 1
! =>  1 1 1 1
! =>  1 1 1 1
! This is why a string stays on one line in a box of its own width.
T$="&Print && save all"
FOR I=1 TO 2
OPEN (1)"*bitmap*"; TERMINAL_SIZE (1)40,5; PRINT (1)'FONT'("Arial,1,&W"),
W=TEXT_WIDTH(T$,1); PRINT (1)'TEXT'(9,9,9+W*I,99,T$),; SAVE FILE (1) TO STR(I)+".png"; CLOSE (1); NEXT I
SHELL WAIT "cmp 1.png 2.png && echo same" ! => same
