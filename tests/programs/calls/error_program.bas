! The error program sees errors that no program handles, and decides what happens.
ERROR_PROGRAM "judge"
%TRIES=0
CALL "faulty" ! => judge: 40 1
! => judge: 40 2
! =>  5
! One that leaves with a number hands the error to the caller.
%TRIES=9; %D=0
CALL "faulty",ERR=*NEXT ! => judge: 40 10
PRINT ERR ! =>  13
! Nobody takes an error of its own: it is reported, and the run ends.
! exit: 1
%TRIES=-1
CALL "faulty" ! => judge fails
PRINT "not here"
