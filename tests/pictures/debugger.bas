! Runs a program with the debugger's windows next to it: debugger.bas PROGRAM
PRINT 'CS',
WAIT 1  ! until the main window has its position
PRINT 'OPTION'("DebugWindow","trace"),
PRINT 'OPTION'("DebugWindow","watch add NAME$"),
PRINT 'OPTION'("DebugWindow","watch add TOTAL"),
PRINT 'OPTION'("DebugWindow","watch add NUMBER*PRICE"),
PRINT 'OPTION'("DebugWindow","watch add CUSTOMER$[ROW+1]"),
PRINT 'OPTION'("DebugWindow","break add Statement=100,Test=TOTAL>5000"),
RUN ARG(1)
