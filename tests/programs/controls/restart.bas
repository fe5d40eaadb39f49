! terminals: window remote
! The field stays in the window when another program starts in the place of this one, and is that one's from then on.
! user: right 8,4
! user: menu Paste
! user: key Tab
CLIP_BOARD WRITE "ab"; SET_PARAM 'QS'
MULTI_LINE 20,@(5,3,30,2)
START "next"
! => ab
