! What may be done to the stock. sell.bas names this program for its channel: it runs at PRE_WRITE
! before each record is written and may refuse it, change it, or let it pass.

! It works with the variables of the program that writes. Those must stay as they are: a record that somebody else
! holds is written again, from the same variables.

PRE_WRITE:
LOCAL NAME$,IN_STOCK,SOLD
ENTER HOW,KEY$,POSITION,RECORD$
READ_DATA FROM RECORD$,SEP=SEP TO NAME$,IN_STOCK,SOLD
IF IN_STOCK<0 THEN EXIT 41
IF IN_STOCK<100 THEN RETURN RECORD$+"reorder"+SEP
EXIT
