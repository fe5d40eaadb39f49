! terminals: script window remote
! Terminal settings that programs read and change by name, and commands for the debugger's tools.
PRINT FIN(0,"ICON"),",",FIN(0,"COLOUR3"),",",FIN(0,"COLOUR200"),",",FIN(0,"COLOUR255")  ! => Varlenta,LIGHT YELLOW,N/A,ERR
PRINT 'OPTION'("BtnFaceClr","RGB:1,2,3"),FIN(0,"btnfaceclr")                            ! => RGB:1,2,3
PRINT 'OPTION'("BtnNormTopPct","40"),FIN(0,"BtnNormTopPct"),",",FIN(0,"TipTimerCycles")  ! => 40,40
SETERR *PROCEED
PRINT 'OPTION'("FONT","Arial,400"),
PRINT ERR                                                                               ! =>  41
SETERR 0

A$="text"
PRINT 'OPTION'("DebugWindow","watch size=50 add A$"),HEX(FIN(0,"*WatchList"))           ! => 0032024124
PRINT 'OPTION'("DebugWindow","break add Statement=40,Test=A>5"),
B$=FIN(0,"*BreakList"); PRINT HEX(B$(1,5))                                              ! => 0000000115
PRINT 'OPTION'("DebugWindow","break clear close"),HEX(FIN(0,"*BreakList"))              ! => 00000000
PRINT 'OPTION'("DebugWindow","watch clear close"),SYSTEM_INFO(83)                       ! =>  0

! Ctrl+C ends a breakpoint's condition that never ends, and the program continues.
DEF CLASS "Wheel"
METHOD Turn() Turn
METHOD Forget() Forget
END_DEF
W=NEW("Wheel"); SHELL "(sleep .3; kill -INT $PPID) &"
PRINT 'OPTION'("DebugWindow","break add Test=W'Turn()"),"went on"                       ! => went on
! A breakpoint may delete itself while its condition is evaluated.
PRINT 'OPTION'("DebugWindow","break add Test=W'Forget()"),
PRINT HEX(FIN(0,"*BreakList"))                                                          ! => 00000000

! A breakpoint changes nothing for a program that doesn't reach it; without a user, it stops the script.
PRINT 'OPTION'("DebugWindow","break add Test=NO_SUCH(1)"),"on"                          ! => on
PRINT 'OPTION'("DebugWindow","break clear close"),
END
TURN: GOTO TURN
FORGET: PRINT 'OPTION'("DebugWindow","break clear close"),; RETURN 0
