! A label printer sends status messages and takes its time. The program that has sent the label can end before that.
SHELL WAIT "python3 printer.py"
! => 40000 bytes of 40000
