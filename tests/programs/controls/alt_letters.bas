! not elsewhere: the clerk has terminals of his own
! A user who types faster than the program works gets the same result on every terminal, also over ssh.
SHELL WAIT "python3 clerk.py" ! => the same everywhere
