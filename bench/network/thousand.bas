! Opens 1,000 connections to itself, and sends a request and an answer on each of them, 20 times.
SET_PARAM 'XF'
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); P$=A$(11); P$=P$(1,POS(";"=P$)-1)
FOR C=2 TO 1001
OPEN (C)"[tcp]127.0.0.1;"+P$; READ RECORD (1)A$
NEXT
FOR R=1 TO 20
FOR C=2 TO 1001
WRITE RECORD (C)"question"
NEXT
FOR I=1 TO 1000
READ RECORD (1)A$; WRITE RECORD (1)"answer"
NEXT
FOR C=2 TO 1001
READ RECORD (C)A$; IF A$<>"answer" PRINT "?"
NEXT
NEXT
