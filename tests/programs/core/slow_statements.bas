! Ctrl+C takes effect soon, even if each statement takes a while.
A$=DIM(3000000,"abcdef"); SETESC STOPPED
SHELL "(sleep .3; kill -INT $PPID) >/dev/null 2>&1 &"
X=TIMER(0)
WHILE 1; B$=SORT_ITEMS(A$,6); WEND
STOPPED: PRINT TIMER(0)<10 ! =>  1
