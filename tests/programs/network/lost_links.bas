! The manual's program for broken connections: the service is restarted repeatedly while a branch writes and reads. No
! record is missing, and none is written twice.
SHELL WAIT "python3 restarts.py"                            ! =>  20000 200010000
! => as expected
