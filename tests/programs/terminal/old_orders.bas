! not elsewhere: the clerk has terminals of his own
! Orders are typed blindly into fields of an old screen, in a text terminal and in a window.
SHELL WAIT "python3 clerk.py" ! => text as typed
! => window as typed
