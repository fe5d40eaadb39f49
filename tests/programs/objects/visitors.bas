! An event interrupts a program and sells from the same stock. The stock is reduced by the sales of both.
! input: one
! input: two
! input: three
DEF CLASS "Counter"
  PROPERTY Sold,Refused,Began,Error,Lines$
  METHOD Tick() TICK FOR EVENT "Timeout"
  METHOD Typed(C) TYPED FOR EVENT "DataAvailable"
END_DEF
DEF OBJECT S,"*system"; O=NEW("Counter"); ON EVENT FROM S PROCESS O
KEYED "old",5,0,-60; KEYED "new",5,0,-60,OPT="1"; INDEXED "plain",0,20
FILE$="old"; %KEYED=1; GOSUB SELL   ! => old 9999 1
FILE$="new"; GOSUB SELL             ! => new 9999 1
FILE$="*memory*"; GOSUB SELL        ! => *memory* 9999 1
FILE$="plain"; %KEYED=0; GOSUB SELL ! => plain 9999 1
! A transaction is ended by the code that began it, also if an event's method has one of its own.
OPEN (1)"new"; O'Began=1; WRITE (1,KEY="nut")5
TRANSACTION BEGIN; WRITE (1,KEY="nut")0; ENABLE EVENT TIME_OF_DAY=.01
WHILE O'Began=1; WEND; DISABLE EVENT TIME_OF_DAY
TRANSACTION RESTORE; READ (1,KEY="nut")LEFT; PRINT LEFT,O'Error ! =>  5 15
! Events for lines arrive one after the other, however long each method takes.
ENABLE EVENT DATA 0; WHILE LEN(O'Lines$)<11; WAIT .01; WEND
PRINT O'Lines$ ! => onetwothree
END
SELL: OPEN (1)FILE$; LEFT=9999; GOSUB STORE; SOLD=0; O'Sold=0
ENABLE EVENT TIME_OF_DAY=.01
WHILE O'Sold<5
  GOSUB TAKE; FOR I=1 TO 300; PRICE=PRICE+I; NEXT I; LEFT=LEFT-1; GOSUB STORE; SOLD=SOLD+1
WEND
! A program that is idle is interrupted, and keeps its locks.
REFUSED=O'Refused; GOSUB TAKE; WAIT .1; LEFT=LEFT-1; GOSUB STORE; SOLD=SOLD+1
DISABLE EVENT TIME_OF_DAY
GOSUB TAKE; PRINT FILE$,LEFT+SOLD+O'Sold,O'Refused>REFUSED; CLOSE (1)
RETURN
TAKE: IF %KEYED THEN EXTRACT (1,KEY="bolt")LEFT ELSE EXTRACT (1,IND=0)LEFT
RETURN
STORE: IF %KEYED THEN WRITE (1,KEY="bolt")LEFT ELSE WRITE (1,IND=0)LEFT
RETURN
TICK: IF Began THEN GOTO OWN
IF %KEYED THEN EXTRACT (1,KEY="bolt",ERR=REFUSED)LEFT ELSE EXTRACT (1,IND=0,ERR=REFUSED)LEFT
LEFT=LEFT-1; IF %KEYED THEN WRITE (1,KEY="bolt")LEFT ELSE WRITE (1,IND=0)LEFT
Sold=Sold+1; RETURN
REFUSED: IF ERR=0 THEN Refused=Refused+1
RETURN
OWN: Began=2; TRANSACTION BEGIN; WRITE (1,KEY="nut")1; TRANSACTION SAVE
TRANSACTION BEGIN; TRANSACTION RESTORE,ERR=KEPT
RETURN
KEPT: Error=ERR; RETURN
TYPED: ENTER C; READ RECORD A$; WAIT .05; Lines$=Lines$+A$; RETURN
