! DEF OBJECT with a D-Bus service: methods, types and errors.
! bus
SETERR *PROCEED
DEF OBJECT N,"org.freedesktop.Notifications"
PRINT N'Notify("Orders",0,"","Title","Text",*,*,5000) ! =>  1
PRINT N'Notify("Orders",0,"","Title","Text",*,*,5000) ! =>  2
I=N'GetServerInformation; PRINT I'GetData$(0),I'UBound(1) ! => mock-notify 3
C=N'GetCapabilities; PRINT C'UBound(1)," ",C'GetData$(0) ! =>  7 body
! Arguments are converted to the types of the service. The error names the position of one that doesn't fit.
PRINT N'Notify("Orders",0.5,"","Title","Text",*,*,5000)
PRINT ERR," ",MSG(-1) ! =>  88 The value is of a wrong type (Parameter 2) (err/ret=0/0)
PRINT N'Notify("Orders")
PRINT ERR," ",MSG(-1) ! =>  88 The number of parameters is wrong (err/ret=0/0)
PRINT N'VltDescribe$("CloseNotification")
! => Name=CloseNotification
! => HelpString=""
! => CallType=Method
! => ResultType=VT_VOID
! => ParamCount=1
! => OptionalCount=0
! => Param1=arg1(VT_I4)
! Dictionaries
PRINT N'VltRecords$ ! => a{sv},
R=N'VltAllocRecord("a{sv}"); DEF OBJECT U,"*VARIANT;type=C"
U'Val=2; R'Urgency.PUT(*U); R'VltAlias("desktop-entry","Entry"); R'Entry$="orders"
N'Notify("Orders",0,"","Title","Text",*,*R,5000)
OPEN (1)"calls"
WHILE 1; READ RECORD (1,END=*BREAK)L$; PRINT MID(L$,POS("Notify"=L$)); WEND
! => Notify "Orders" 0 "" "Title" "Text" [] {} 5000
! => Notify "Orders" 0 "" "Title" "Text" [] {} 5000
! => Notify "Orders" 0 "" "Title" "Text" [] {"urgency": 2, "desktop-entry": "orders"} 5000
! Signals arrive as CTL values, also those that a call has caused.
ON EVENT "MethodCalled" FROM N PREINPUT 900; PRINT N'VltEvents$ ! => +MethodCalled,
N'CloseNotification(1)
INPUT Q$; PRINT CTL ! =>  900
ON EVENT "MethodCalled" FROM N REMOVE; PRINT N'VltEvents$ ! => -MethodCalled,
! Numbers with more digits than BASIC numbers are complete as strings.
N'AddMethod("org.freedesktop.Notifications","Long","x","x","ret = args[0] + 2")
N'AddMethod("org.freedesktop.Notifications","Stamp","","x","ret = 1124450762088651")
N'AddMethod("org.freedesktop.Notifications","Natural","t","t","ret = args[0]")
N'AddMethod("org.freedesktop.Notifications","Text","s","s","ret = args[0]")
N'AddMethod("org.freedesktop.Notifications","Price","d","s","ret = repr(float(args[0]))")
N'AddMethod("org.freedesktop.Notifications","Short","n","n","ret = args[0]")
DEF OBJECT H,"org.freedesktop.Notifications"; PRINT H'Short(-32768),; V=H'Short(70000); PRINT ERR ! => -32768 88
PRINT H'Long$("9007199254740991") ! => 9007199254740993
PRINT H'Stamp," ",H'Natural$("18446744073709551615") ! =>  1124450762088651 18446744073709551615
PRINT H'Long$(NUM("1234567890123456787")) ! => 1234567890123456789
PRINT H'Text$(H'Stamp),H'Text$(2.5) ! => 11244507620886512.5
PRINT H'Price$(19.99)," ",H'Price$(.07) ! => 19.99 0.07
DEF OBJECT V,"*VARIANT"; V'Val.PUT(NUM("1")); V=H'Long.CALLV("9223372036854775805"); PRINT V'Val$ ! => 9223372036854775807
! A service doesn't answer: Ctrl+C ends the call, not the program, and so does the end of the service.
N'AddMethod("org.freedesktop.Notifications","Hang","","","import time; time.sleep(60)")
DEF OBJECT H,"org.freedesktop.Notifications"
SHELL "(sleep .2; kill -INT $PPID) &"
N=H'Hang; PRINT ERR," ",MID(MSG(-1),1,22) ! =>  88 The call was cancelled
DEF OBJECT D,"org.freedesktop.DBus"
SHELL "(sleep .2; kill -9 "+STR(D'GetConnectionUnixProcessID("org.freedesktop.Notifications"))+") &"
N=H'Hang; PRINT ERR," ",MID(MSG(-1),1,30) ! =>  88 Message recipient disconnected
END
