! The rules for every change to the stock, as a trigger program. sell.bas assigns it to its channel by SET_CHANNEL. Then
! it runs at PRE_WRITE before each WRITE, and refuses the record, changes it or accepts it.

! A trigger program shares the variables of the program that writes. They must keep their values: if another user has
! locked the record, WRITE is retried with the same variables.

PRE_WRITE:
LOCAL NAME$,IN_STOCK,SOLD
ENTER HOW,KEY$,POSITION,RECORD$
READ_DATA FROM RECORD$,SEP=SEP TO NAME$,IN_STOCK,SOLD
IF IN_STOCK<0 THEN EXIT 41
IF IN_STOCK<100 THEN RETURN RECORD$+"reorder"+SEP
EXIT
