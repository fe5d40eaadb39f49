! terminals: window
! Ctrl+C copies text that is selected with the mouse, and doesn't interrupt the program then.
! user: drag 0,0 4,0
! user: key Ctrl+c
! user: key Ctrl+Shift+v
! user: key Enter
PRINT 'CS',"hello" ! => hello
OBTAIN @(0,5),K$; PRINT K$ ! => hello
