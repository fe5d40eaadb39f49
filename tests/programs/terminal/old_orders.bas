! not elsewhere: the clerk has terminals of his own
! Fast typing into fields of an old screen has the same result in a text terminal and in a window.
SHELL WAIT "python3 clerk.py" ! => text as typed
! => window as typed
