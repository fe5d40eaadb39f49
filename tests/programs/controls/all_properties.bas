! terminals: script window remote
! Every property of every kind of control can be read.
BUTTON 1,@(0,0,10,1)="A"; CHECK_BOX 2,@(0,1,10,1)="B"; TRISTATE_BOX 3,@(0,2,10,1)="C"
RADIO_BUTTON 4:1,@(0,3,10,1)="D"; MULTI_LINE 5,@(0,4,10,1)
LIST_BOX 6,@(10,0,10,3); LIST_BOX 7,@(20,0,10,3),OPT="r",FORMAT="[A]5 [B]5"; LIST_BOX 8,@(30,0,10,3),OPT="e"
VARLIST_BOX 9,@(40,0,10,3); DROP_BOX 10,@(50,0,10,3); VARDROP_BOX 11,@(60,0,10,3)
V_SCROLLBAR 12,@(70,0,1,5); H_SCROLLBAR 13,@(0,10,20,1)
SETERR *PROCEED
FOR I=6 TO 11
LIST_BOX LOAD I,"one|two|"; LIST_BOX WRITE I,1; I'Item=1
NEXT
I=8; I'StateBitmaps$="!Left|!Right"; I'SelectStateMask=1
FOR I=1 TO 13
A$=I'*; N=0
WHILE A$<>""
P=POS(","=A$); B$=A$(1,P-1); A$=A$(P+1); N++; E=0
EXECUTE "X$=I'"+B$+"$,E=1"
IF E=0 AND ERR<>0 THEN PRINT I'CtlName$," ",B$,ERR
WEND
T=T+N
NEXT
PRINT T>400                                        ! =>  1
