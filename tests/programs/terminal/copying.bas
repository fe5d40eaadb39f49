! terminals: window
! Ctrl+C copies what is marked with the mouse, and interrupts nothing then.
! user: drag 0,0 4,0
! user: key Ctrl+c
! user: key Ctrl+Shift+v
! user: key Enter
PRINT 'CS',"hello" ! => hello
OBTAIN @(0,5),K$; PRINT K$ ! => hello
