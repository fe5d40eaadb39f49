! terminals: script window remote
! Scroll bars: each READ and WRITE passes the range, and the control only counts the user's movements.
SETERR *PROCEED
V_SCROLLBAR 12,@(70,0,2,12); C=12
V_SCROLLBAR WRITE 12,50,100; V_SCROLLBAR READ 12,P,100; PRINT P ! =>  50
V_SCROLLBAR WRITE 12,500,100; V_SCROLLBAR READ 12,P,100,10,1; PRINT P ! =>  100
V_SCROLLBAR READ 12,P,1; PRINT P                   ! =>  1
C'MaxValue=20; C'Value=7; PRINT C'Value,C'CtlName$ ! =>  7V_SCROLLBAR
V_SCROLLBAR 12,@(0,0,1,5); PRINT ERR               ! =>  65
H_SCROLLBAR 13,@(0,0,90,1); PRINT ERR              ! =>  29
BUTTON 14,@(0,0,9,1)="A"; V_SCROLLBAR REMOVE 14; PRINT ERR ! =>  26
H_SCROLLBAR 13,WINDOW,OPT="Hd"; H_SCROLLBAR GOTO 13; PRINT ERR ! =>  13
V_SCROLLBAR REMOVE 12; V_SCROLLBAR READ 12,P,9; PRINT ERR ! =>  65
