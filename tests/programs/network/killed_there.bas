! A program on another machine is killed while the user types. The user gets a message, in a window as a message box.
FOR I=1 TO 2
SHELL WAIT "VLTTERM="+TBL(I-1,"window","stream")+" sh show.sh"
NEXT
! => Name: The program at me@here is no longer connected. Data that it had not saved is lost.
! => Connection lost
! => and a box
! => Name: The program at me@here is no longer connected. Data that it had not saved is lost.
! => Connection lost

! A user who has stopped the program and leaves its prompt gets no message.
SHELL WAIT "VLTTERM=window STEPS=leaves sh show.sh | grep -c 'has gone'" ! => 0
