! One program offers objects to others, which use them.
! bus
SETERR *PROCEED
SHELL "$VLT_BUILD/vltwin orders >/dev/null </dev/null &"
WAITING: WAIT .05; OPEN (1,ERR=WAITING)"ready"; READ RECORD (1,ERR=AGAIN)E$; CLOSE (1)
PRINT E$ ! => 88
DEF OBJECT O,"[global]ORDERS"
PRINT O'Total(3),O'Rate,O'Name$,O'Greet$("you") ! =>  6 2MillerHello you
PRINT O'Net.Total(3),MID(O'VltDescribe$("Net.Total"),1,14) ! =>  3Name=NET.TOTAL
SHELL WAIT "/usr/bin/python3 -c 'import dbus; print(dbus.SessionBus().get_object(""Varlenta.Global.orders"",""/Varlenta/Global/orders"").NET_2eTOTAL(5.1))'" ! => 5.1
O'Rate=5; O'Name$="Smith"; PRINT O'Total(3),O'Name$ ! =>  15Smith
PRINT O'Total(1,2); PRINT ERR ! =>  88
PRINT O'Wrong(); PRINT ERR," ",MID(MSG(-1),1,27) ! =>  88 <Error: 40 in Method WRONG>
DEF OBJECT E,"*ERROR"; PRINT E'Number,E'Source$ ! =>  40Varlenta.Error
PRINT O'Evaluate(";1+2"),ERR
PRINT O'Evaluate("1+2"),O'Execute$("R=H'Rate"),O'Evaluate("R") ! =>  3<Execute successful> 5
DEF OBJECT G,"*GLOBAL"
PRINT G'Count,G'Item$(0) ! =>  1orders
PRINT G'BindTo("orders")'Total(2) ! =>  10
! Members have the names that the program uses; arguments return with their new values.
DEF OBJECT L,"*VARARRAY"; L'CreateVector(2); L=O'Invoke("Total",3,*L)
PRINT L'GetData(0); L=L'GetData(1); PRINT L'GetData(0)
! =>  10
! =>  2
PRINT O'Invoke("Total",4,*L); PRINT MID(MSG(-1),1,59) ! => Invalid Invoke flag of (4). Value must be between 1 and 3.
! An object that it returns is the same for all callers ...
S=O'AsObject(O'Self); T=O'AsObject(O'Self); PRINT S'Total(2),S'Rate ! =>  10 5
! ... as long as that program keeps it.
O'Execute("X=NEW(""Orders""); DEF OBJECT M,""*MASTER""; X'Rate=7"); T=O'AsObject(O'Evaluate("X")); PRINT T'Rate ! =>  7
N=O'Evaluate("M'Count"); O'Execute("DROP OBJECT X"); PRINT O'Evaluate("M'Count")-N ! => -1
N=T'Rate; PRINT MID(MSG(-1),1,45) ! => Varlenta bound object is no longer available.
! It calls back while it is being called.
DEF CLASS "Counter"
METHOD Count(N) Count
END_DEF
C=NEW("Counter"); DEF OBJECT P,"*PROXY"; ON EVENT FROM P PROCESS C
PRINT O'Ask(*P) ! =>  51
O'Stop=1
WAIT .3; PRINT O'Total(1); PRINT ERR ! =>  88
DEF OBJECT N,"[global]ORDERS"; PRINT ERR ! =>  12
! Objects of a program without a terminal disappear with the message bus, and the program ends.
SHELL WAIT "rm ready; dbus-run-session sh -c '$VLT_BUILD/vltwin orders </dev/null 2>&1 >none | cat >ended & until test -s ready; do sleep .02; done' 2>none"
LAST: WAIT .05; OPEN (1)"ended"; READ RECORD (1,END=LATER)E$; CLOSE (1); PRINT E$
! => The message bus has ended, so no client can reach this program
END
AGAIN: CLOSE (1); GOTO WAITING
LATER: CLOSE (1); GOTO LAST
COUNT: ENTER N; RETURN N*10
