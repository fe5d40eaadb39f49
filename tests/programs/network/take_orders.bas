! examples/take_orders.bas, with valid and invalid requests.
! commas
! beside: "$VLT_BUILD/vltwin" "$VLT_ROOT/examples/take_orders.bas" -ARG $PORT
ASK$="curl -s --retry 50 --retry-connrefused --retry-delay 1 -w ' %{http_code}\n' http://localhost:"+ENV("PORT")+"/"
SHELL WAIT ASK$+"orders --json '{""article"":""NUT"",""number"":5}'"               ! => {"order":1} 201
SHELL WAIT ASK$+"orders --json '{""number"":2.5000,""article"":""Fl\u00fcgel \u0160""}'"  ! => {"order":2} 201
SHELL WAIT ASK$+"orders --json '{""article"":""NUT"",""number"":""x""}'" ! => {"error":"article and number are needed"} 400
SHELL WAIT ASK$+"orders --json '{""article"":""NUT"",""number"":""1,5""}'" ! => {"error":"article and number are needed"} 400
! Orders that can't be stored unchanged, or that are too long, get an answer, too.
SHELL WAIT "for n in 1.2345 .0001; do "+ASK$+"orders --json '{""article"":""NUT"",""number"":'$n'}'; done"
! => {"error":"article and number are needed"} 400
! => {"error":"article and number are needed"} 400
SHELL WAIT "printf '{""article"":""NUT"",""number"":1,""note"":""%30000s""}' | "+ASK$+"orders --json @-"  ! => {"error":"the order is too long"} 413
SHELL WAIT ASK$+"orders --json '{""article"":'"                          ! => {"error":"article and number are needed"} 400
! Line ends within a value, data that looks like one of our file formats, and requests that a foreign web page can send
SHELL WAIT ASK$+"orders --json '{""article"":""M8\n100"",""number"":.125}'" ! => {"order":3} 201
SHELL WAIT "printf '[Vltkey]%300s' | "+ASK$+"orders --json @-"           ! => {"error":"article and number are needed"} 400
SHELL WAIT ASK$+"orders -d '{""article"":""NUT"",""number"":5}'"         ! => {"error":"JSON is needed"} 415
SHELL WAIT ASK$+"orders -X POST"                                         ! => {"error":"the length is needed"} 411
SHELL WAIT ASK$+"orders"                                                 ! => {"error":"no such page"} 404
! A request arrives in pieces, and many arrive at once.
SHELL WAIT "bash pieces.sh"                                              ! => {"order":4}
SHELL WAIT "seq 20 | xargs -P20 -I@ "+ASK$+"orders --json '{""article"":""A@"",""number"":1}' | grep -c 201" ! => 20
PRECISION 3; SELECT NUMBER$,ARTICLE$,NUMBER FROM "web_orders" WHERE NUM(NUMBER$)<5
PRINT NUMBER$," ",ARTICLE$,NUMBER
NEXT RECORD
! => 000001 NUT 5
! => 000002 Flügel S 2.5
! => 000003 M8 100 0.125
! => 000004 BOLT 7
OPEN (1)"web_orders"; PRINT FIN(1,"NUMREC")                                  ! => 24
