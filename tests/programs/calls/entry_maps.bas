! EXECUTE and PERFORM with ON: code that runs when another program reaches a line, begins or ends.
EXECUTE "PRINT ""before"",ERR" ON BEGIN "mapped;20"
EXECUTE "PRINT ""in its place""" ON "mapped;LAST"
CALL "mapped" ! => one
! => before 0
! => two
! => in its place
EXECUTE "" ON "mapped;20"
EXECUTE "GOTO LAST" ON "mapped;10"
CALL "mapped" ! => in its place
EXECUTE "" ON "mapped;10"; EXECUTE "" ON "mapped;LAST"
PERFORM "says" ON END "mapped"
CALL "mapped" ! => said
! => from says
! => one
! => two
! => last
PERFORM "" ON "mapped"
! This also works if the program has run before.
EXECUTE "PRINT ""late""" ON BEGIN "mapped;20"
CALL "mapped" ! => one
! => late
! => two
! => last
EXECUTE "" ON "mapped;20"
CALL "mapped;LAST" ! => last
! A line with a label can be named by either. The line number has priority.
EXECUTE "PRINT ""label""" ON BEGIN "mapped;LAST"
CALL "mapped;LAST" ! => label
! => last
EXECUTE "PRINT ""number""" ON BEGIN "mapped;30"
CALL "mapped;LAST" ! => number
! => last
EXECUTE "" ON "mapped;30"
CALL "mapped;LAST" ! => label
! => last
