! terminals: window
! user: file x\y
! The name of a chosen file leads to that file.
SHELL WAIT "mkdir x; echo other >x/y; echo own >'x\y'"
GET_FILE READ NAME$,"","Which list?"
OPEN (1)NAME$; READ (1)A$; PRINT A$                         ! => own
