! Security: a user who reaches a program over the network never gets its prompt, whatever they type, nor if it stops.
! beside: python3 client.py
! beside => typed no prompt no line
! beside => stopped no prompt no line
! beside => failed no prompt no line
! beside => typed no prompt no line
! beside => stopped no prompt no line
! beside => failed no prompt no line
FOR WINDOWS=1 TO 0 STEP -1
SHELL WAIT "for HOW in typed stopped failed; do $VLT_BUILD/vltwin serves -ARG $HOW "+STR(WINDOWS)+" 2>&1 </dev/null | head -n 1 >>said; done"
NEXT
SHELL WAIT "sort said | uniq -c | sed 's/^ *//'"
! => 2 Division by zero or overflow (error 40) in serves
! => 2 Interrupted (error 127) in serves
! => 2 SHELL WAIT "touch pwned"
SHELL WAIT "ls | grep -c pwned"                             ! => 0
