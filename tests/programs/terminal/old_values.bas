! not elsewhere: the clerk has terminals of his own
! What is typed takes the place of the value that stands there, whoever printed it and how; all else stays.
SHELL WAIT "python3 clerk.py" ! => as the model says
