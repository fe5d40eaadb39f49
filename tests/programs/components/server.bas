! The automation server runs BASIC for scripts. This script is a BASIC program itself.
! bus
SETERR *PROCEED
DEF OBJECT S,"[register]"+ENV("VLT_BUILD")+"/vltcom;Varlenta.Script"
PRINT S'State,LEN(S'Instance$) ! =>  0 38
N=S'Evaluate("1+2"); PRINT MID(MSG(-1),1,56) ! => Init must first be called before accessing this method (
S'Init("/none"); PRINT MID(MSG(-1),1,33) ! => The specified path does not exist
S'Init(""); PRINT S'State ! =>  1
! Each script may begin with Init: none works in another folder than it expects.
S'Init("/"); PRINT MID(MSG(-1),1,73) ! => Init has already been called for the script object: the folder in use is
U=S'Evaluate.CALLV("1+2"); PRINT U'Type$,U'Val ! => I 3
U=S'Evaluate.CALLV("1/4"); PRINT U'Type$,U'Val ! => R 0.25
PRINT S'Evaluate$("""a""+""b""") ! => ab
N=S'Evaluate("1+"); PRINT MID(MSG(-1),1,20) ! => <Invalid Expression>
S'Execute("A=5"); PRINT S'Evaluate("A") ! =>  5
S'Execute("EXIT 11"); PRINT MID(MSG(-1),1,14) ! => <Execute Error
S'SetParameter("PD",5); PRINT S'Parameter("PD") ! =>  5
! A program and its objects
S'Run("orders"); PRINT S'Evaluate("DONE") ! =>  1
DEF OBJECT L,"*VARARRAY"; L'CreateVector(7)
O=S'NewObject("Order",*L)
PRINT O'STotal$,O'NCount,O'CmdHandle,O'NTwice(4) ! => seven 7 100001 8
O'NCount=8; PRINT O'NCount ! =>  8
N=O'XTotal; PRINT ERR ! =>  88
P=O'OSelf; PRINT P'NCount,P'CmdHandle ! =>  8 100001
O'DropObject; PRINT O'CmdHandle ! =>  0
PRINT O'STotal$; PRINT ERR ! =>  88
! An object of the caller, by a name
DEF CLASS "Counter"
METHOD Count(N) Count
END_DEF
C=NEW("Counter"); DEF OBJECT Q,"*PROXY"; ON EVENT FROM Q PROCESS C
PRINT S'AddNamedObject("Mine",*Q),S'Evaluate("%MINE'Count(5)") ! => -1 50
PRINT S'AddNamedObject("x;BEGIN",*Q); PRINT ERR ! =>  88
S'DeleteNamedObject("Mine"); PRINT S'Evaluate("%MINE") ! =>  0
! A service whose program only waits for the server can't answer.
SHELL "/usr/bin/python3 deaf.py"
WAIT 0.1; OPEN (1,ERR=*SAME)"said"; READ (1)A$; PRINT MID(A$,1,26); CLOSE (1) ! => The object does not answer
SHELL WAIT "/usr/bin/python3 lend.py" ! => 119
S'Reset(); PRINT S'Evaluate("A") ! =>  0
SHELL WAIT "/usr/bin/python3 scripts.py"
! => None None Error
! => 19.99 0.07 -999.98 1124450762088651.0
! => UnknownObject 0
! => True UnknownObject seven UnknownObject
! => ended
! => ended
SHELL WAIT "/usr/bin/python3 pauses.py"
! => 5
! => ended in time
END
COUNT: ENTER N; RETURN N*10
