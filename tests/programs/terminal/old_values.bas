! not elsewhere: the clerk has terminals of his own
! Typing replaces the current value of a field, however it was printed, and changes nothing else on the screen.
SHELL WAIT "python3 clerk.py" ! => as the model says
