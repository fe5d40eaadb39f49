! terminals: window
! user: file x\y
! The name that GET_FILE returns leads to the chosen file.
SHELL WAIT "mkdir x; echo other >x/y; echo own >'x\y'"
GET_FILE READ NAME$,"","Which list?"
OPEN (1)NAME$; READ (1)A$; PRINT A$                         ! => own
