! After a program has ended or a terminal was closed, further typing reaches nothing, also from clients that draw windows.
SHELL WAIT "python3 typist.py"
! => END: 0
! => QUIT: 0
! => STOP: 0
! => START: 0
! => A=1/0: 1
! => REDIRECT; PRINT "at home": 0 at home
! => elsewhere, END: 0
! => elsewhere, START: 0
! => elsewhere, A=1/0: 1
