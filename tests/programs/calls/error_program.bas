! The error program sees errors that no program handles, and decides what happens.
ERROR_PROGRAM "judge"
%TRIES=0
CALL "faulty" ! => judge: 40 1
! => judge: 40 2
! =>  5
! If the error program exits with a number, the caller gets that error.
%TRIES=9; %D=0
CALL "faulty",ERR=*NEXT ! => judge: 40 10
PRINT ERR ! =>  13
! No program handles an error of the error program itself: it is reported, and the run ends.
! exit: 1
%TRIES=-1
CALL "faulty" ! => judge fails
PRINT "not here"
