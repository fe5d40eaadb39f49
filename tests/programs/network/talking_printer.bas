! A printer says OK now and then, and takes its time for a label. The program that has sent it may end.
SHELL WAIT "python3 printer.py"
! => 40000 bytes of 40000
