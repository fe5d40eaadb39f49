! Creates a form of 50 controls and reads one of them.
SET_PARAM 'TU'
FOR I=1 TO 50
MULTI_LINE I,@(INT(I/20)*25,I|20,20,1),MSG="Field "+STR(I)
NEXT
MULTI_LINE READ 50,A$
