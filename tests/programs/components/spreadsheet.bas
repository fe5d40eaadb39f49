! The component in Python from examples/sales: methods, events and errors.
! bus
SETERR *PROCEED
! The component's folder may have any name.
SHELL WAIT "ln -s $VLT_ROOT/examples/sales '50% ""off"" for $5'"
DEF OBJECT X,"[register]"+CURRENT_DIR+"/50% ""off"" for $5/spreadsheet.py;org.example.Spreadsheet"
S=X'New; PRINT S'VltParent=X'VltID,S'VltISA$ ! =>  1org.example.Spreadsheet.Book
DEF OBJECT A,"*VARARRAY"
A'CreateVector("Nut",5,1.5); S'Append(*A)
PRINT S'Cell$("A1"),S'Cell("C1") ! => Nut 1.5
ON EVENT "Saved" FROM S PREINPUT 700
S'Save("o.xlsx"); INPUT Q$; PRINT CTL ! =>  700
PRINT S'VltEvents$ ! => +Saved,
! An event can also call methods of a class.
DEF CLASS "Listener"
PROPERTY Path$
METHOD Saved(P$) Saved FOR EVENT "Saved"
METHOD Other() Other
END_DEF
ON EVENT "Saved" FROM S REMOVE
L=NEW("Listener"); ON EVENT FROM S PROCESS L
S'Save("again.xlsx"); WAIT .2; PRINT L'Path$ ! => again.xlsx
ON EVENT FROM S PROCESS L; PRINT ERR ! =>  88
ON EVENT "Sved" FROM S PREINPUT 700
PRINT ERR," ",MSG(-1) ! =>  88 Event Sved:There is no event Sved (err/ret=0/0)
N=X'Open("none.xlsx")
PRINT ERR," ",MSG(-1) ! =>  88 FileNotFoundError: [Errno 2] No such file or directory: 'none.xlsx' (err/ret=0/0)
DEF OBJECT Y,"org.example.None"
PRINT ERR," ",MSG(-1) ! =>  12 The name org.example.None was not provided by any .service files (err/ret=0/0)
DEF OBJECT Y,"[running]org.example.None"; PRINT ERR ! =>  12
DEF OBJECT Y,"[dcom]-oProxyCommand=x;org.example.None"
PRINT MSG(-1) ! => This is not a valid machine name (err/ret=0/0)
DEF OBJECT Y,"[register]relative.py;org.example.Other"
PRINT MSG(-1) ! => The program of a service needs its full path (err/ret=0/0)
! A service that was killed has lost its workbooks, but can create new ones.
DEF OBJECT D,"org.freedesktop.DBus"
P=D'GetConnectionUnixProcessID("org.example.Spreadsheet")
SHELL "kill -9 "+STR(P)
WHILE D'NameHasOwner("org.example.Spreadsheet"); WAIT .02; WEND
N=S'Cell("C1"); PRINT ERR ! =>  88
S=X'New; S'Append(*A); PRINT S'Cell$("A1") ! => Nut
! Text of another country is no number, as in a file.
A'CreateVector("Saw","12,50"); S'Append(*A); N=S'Cell("B2"); PRINT N,ERR,S'Cell$("B2") ! =>  0 2612,50
PRINT SYSTEM_INFO(121) ! =>  2
END
RETURN
SAVED: ENTER P$; Path$=P$; RETURN
OTHER: RETURN
