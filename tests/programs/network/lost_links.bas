! The recipe for links that break, as people copy it from the page: the service is stopped and started again while a branch
! writes and reads by it. No record is missing, and none comes twice.
SHELL WAIT "python3 restarts.py"                            ! =>  20000 200010000
! => as expected
