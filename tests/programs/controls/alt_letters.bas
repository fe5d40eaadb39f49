! not elsewhere: the clerk has terminals of his own
! Whoever types faster than the program stores the same, wherever they sit.
SHELL WAIT "python3 clerk.py" ! => the same everywhere
