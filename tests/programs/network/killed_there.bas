! Who types into a program that is killed on its machine is told so: in a window by a box, in front of which it stays.
FOR I=1 TO 2
SHELL WAIT "VLTTERM="+TBL(I-1,"window","stream")+" sh show.sh"
NEXT
! => Name: The program at me@here has gone. What it had not saved is lost.
! => Connection lost
! => and a box
! => Name: The program at me@here has gone. What it had not saved is lost.
! => Connection lost

! Who has stopped it and leaves its prompt is told nothing.
SHELL WAIT "VLTTERM=window STEPS=leaves sh show.sh | grep -c 'has gone'" ! => 0
