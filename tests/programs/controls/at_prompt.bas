! terminals: window
! At the prompt, keys are commands, whichever control had the focus. It has the focus again when the program continues.
! user: type PRINT 1+2
! user: key Enter
! user: type RUN
! user: key Enter
! user: type typed
! user: key Enter
MULTI_LINE 1,@(2,10,20,1)
BUTTON 2,@(30,10,10,1)="&Two"
SET_FOCUS 2
ESCAPE
SET_FOCUS 1
OBTAIN K$
MULTI_LINE READ 1,A$
PRINT A$
! => 0120 ESCAPE
! => 1>
! =>  3
! => 1>
! => typed
! => ->
