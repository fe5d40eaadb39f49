! XML documents from a web server. The program handles events while it waits: here it is the server itself.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"
A$=KEF(1); PORT$=A$(11); PORT$=PORT$(1,POS(";"=PORT$)-1); ADDRESS$="http://127.0.0.1:"+PORT$
DEF CLASS "Server"
  METHOD Serve() FOR EVENT "Timeout" SERVE
END_DEF
DEF OBJECT S,"*system"; C=NEW("Server"); ON EVENT FROM S PROCESS C
ENABLE EVENT TIME_OF_DAY=.02
DEF OBJECT X,"*XML"
PRINT X'OPEN(ADDRESS$+"/nut","") ! =>  1
PRINT X'READ_ELEMENT$(1)          ! => /nut
PRINT X'BUILD("n",""),X'COMMIT(),X'CLOSE() ! =>  1 0 1
PRINT X'OPEN("<r>"+ADDRESS$+"</r>","SOURCE=STRING"),X'CLOSE() ! =>  1 1
PRINT X'OPEN(ADDRESS$+"/none","SOURCE=FILE") ! => -3
PRINT POS("404"=MSG(-1))>0        ! =>  1

! An event drops the document while it is being loaded.
SETERR *PROCEED
OK=X'OPEN(ADDRESS$+"/drop",""); PRINT MSG(ERR) ! => Unknown control or object
END

SERVE: READ RECORD (1,TIM=0,ERR=SERVED)A$
IF A$="" THEN GOTO SERVE
PATH$=A$(5,POS(" "=MID(A$,5))-1)
IF PATH$="/drop" THEN DROP OBJECT 200001
STATUS$="200 OK"; IF PATH$="/none" THEN STATUS$="404 None"
WRITE RECORD (1)"HTTP/1.0 "+STATUS$+$0D0A0D0A$+"<r>"+PATH$+"</r>"; REMOVE (1,IND=IND(1))
SERVED: RETURN
