! terminals: window remote
! After START, a field stays in the window and belongs to the new program.
! user: right 8,4
! user: menu Paste
! user: key Tab
CLIP_BOARD WRITE "ab"; SET_PARAM 'QS'
MULTI_LINE 20,@(5,3,30,2)
START "next"
! => ab
