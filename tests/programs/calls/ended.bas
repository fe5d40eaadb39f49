! A program that is terminated doesn't wait for its shell command, and writes nothing more.
SHELL WAIT "$VLT_BUILD/vltwin sleeps & sleep .5; S=$(date +%s); kill $!; wait $!; echo $(($(date +%s)-S<10)) >ended"
OPEN (1)"ended"; READ RECORD (1,SIZ=1)A$; PRINT A$          ! => 1
! A statement that waits for a method has no value to write then.
SHELL WAIT "$VLT_BUILD/vltwin sells"
OPEN (2)"sales"; PRINT FIN(2,"NUMREC") ! => 0
! A question without an answer has no result: the program doesn't continue.
SHELL WAIT "sleep 9 | $VLT_BUILD/vltwin asks >/dev/null & until [ -e asked ]; do sleep .05; done; sleep .2; kill $!; wait $!"
OPEN (3,ERR=*NEXT)"deleted"
PRINT ERR ! =>  12
