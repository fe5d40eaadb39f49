! Other programs sell from this program's stock by its methods, while it sells from it, too.
! bus
DEF CLASS "Shop"
  PROPERTY Gone,Brought,Clerk,Home
  METHOD Sell(N) SELL
  METHOD Go() GO
  METHOD Fetch() FETCH
  METHOD Bring(N) BRING
  METHOD Start() START
  METHOD Save() SAVE
  METHOD Sleep() SLEEP
  METHOD Visit() VISIT
  METHOD Echo(N) ECHO
  METHOD Said(N,A$) SAID FOR EVENT "Said"
  METHOD Changed(A$) CHANGED FOR EVENT "Changed"
END_DEF
CALL$="$VLT_BUILD/vltwin call </dev/null -ARG "; DIM %SAID$[30]
KEYED "stock",5,0,-60,OPT="1"; OPEN (1)"stock"; WRITE (1,KEY="bolt")1000; WRITE (1,KEY="nut")5
H=NEW("Shop"); DEF OBJECT P,"*PROXY"; ON EVENT FROM P PROCESS H; P'VltMakeGlobal("Shop")
! Calls are handled one after the other, and none while the program has locked a record.
SHELL "for i in 1 2 3; do "+CALL$+"buy 20 >told$i & done"
WHILE H'Gone<3
  EXTRACT (1,KEY="bolt")LEFT; FOR I=1 TO 300; PRICE=PRICE+I; NEXT I; WRITE (1,KEY="bolt")LEFT-1; SOLD=SOLD+1
WEND
READ (1,KEY="bolt")LEFT; PRINT LEFT+SOLD                              ! =>  880
SHELL WAIT "cat told? | sort | uniq -d | wc -l"                       ! => 0
! A sale that was reported to a caller isn't part of a transaction that is rolled back.
TRANSACTION BEGIN; WRITE (1,KEY="nut")0
SHELL CALL$+"buy 1 >told &"; WAIT 1; TRANSACTION RESTORE
WHILE H'Gone<4; WAIT .01; WEND
READ (1,KEY="bolt")NOW; READ (1,KEY="nut")NUTS; PRINT LEFT-NOW,NUTS   ! =>  2 5
! A transaction of the callers' own may take several calls.
SHELL WAIT CALL$+"book"; TRANSACTION READ OPEN
READ (1,KEY="bolt")LEFT; PRINT NOW-LEFT,OPEN                          ! =>  2 0
! A method that is running can wait for the next call.
SHELL "("+CALL$+"fetch >fetched; "+CALL$+"buy 0) &"
SHELL WAIT "sleep .2; "+CALL$+"bring"; WHILE H'Gone<5; WAIT .01; WEND
SHELL WAIT "cat fetched"                                              ! =>  7
! QUIT in an event ends a program that waits for an answer, like any other program.
SHELL WAIT CALL$+"quit; echo $?"                                      ! => 0
! Two programs call each other all the time, one of them with a locked record.
EXTRACT (1,KEY="bolt")LEFT
SHELL CALL$+"talk >talked &"; WHILE H'Gone<6; IF H'Home THEN N=H'Home'Ask(N) ELSE WAIT .01
WEND; SHELL WAIT "cat talked"                                         ! =>  200
! Signals arrive in order, also if the method calls the program that sends them.
DEF OBJECT C,"org.example.Clerk"; H'Clerk=C; ON EVENT FROM C PROCESS H
FOR N=1 TO 30; C'Order(N); NEXT N
WHILE %SAID$[30]<>%SAID$[1] OR LEN(%SAID$[1])<40; WAIT .01; WEND
FOR N=1 TO 30; WRONG=WRONG+(%SAID$[N]<>%SAID$[1]); NEXT N; PRINT WRONG," ",%SAID$[1]
! =>  0 ordered:Mary paid:Mary packed:Mary shipped:Mary
! A value of any type is converted to the string that the method expects.
C'Change; WHILE LEN(%CHANGED$)<12; WAIT .01; WEND; PRINT %CHANGED$    ! => 7 seven 7.5 
! An object that the program has returned is recognised when it comes back, and an array of one type becomes a typed list.
O=C'Newest; PRINT C'Pay$(*O)                                          ! => /org/example/Clerk
DEF OBJECT A,"*VARARRAY"; R=C'VltAllocRecord("a{sv}")
FOR N=1 TO 5; A'CreateEx(MID("SIDBV",N,1),2); EXECUTE "R'List"+STR(N)+".PUT(*A)"; NEXT N; PRINT C'Types$(*R)
! => as ai ad ab av
END
SELL: ENTER N; EXTRACT (1,KEY="bolt")LEFT; WAIT .002; WRITE (1,KEY="bolt")LEFT-N; RETURN LEFT-N
GO: Gone=Gone+1; RETURN Gone
FETCH: WHILE Brought=0; WAIT .01; WEND; RETURN Brought
BRING: ENTER N; Brought=N; RETURN N
START: TRANSACTION BEGIN; RETURN 1
SAVE: TRANSACTION SAVE; RETURN 1
SLEEP: WAIT 1; RETURN 1
VISIT: DEF OBJECT Home,"[global]Home"; RETURN 1
ECHO: ENTER N; RETURN Home'Ask(N)
CHANGED: ENTER A$; %CHANGED$=%CHANGED$+A$+" "; RETURN
SAID: ENTER N,A$; %SAID$[N]=%SAID$[N]+A$+":"+Clerk'Name$+" "; RETURN
