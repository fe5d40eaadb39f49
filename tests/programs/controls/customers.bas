! terminals: window remote
! examples/customers.bas: saving a customer without changes keeps the record the same, with decimal points and commas.
! user: key Tab
! user: key Down
! user: key Alt+s
! user: key F4
! user: key Tab
! user: key Down
! user: key Alt+s
! user: key F4
FOR I=1 TO 2
CALL ENV("VLT_ROOT")+"/examples/customers.bas"
! =>   Search
! =>   Name
! =>   Town
! =>   Limit
! =>           Adams & Sons is saved.
READ (1,KEY="1001")A$,B$,C$,L,D$,E; PRINT A$,B$,C$,L,D$,E; CLOSE (1); SET_PARAM 'DP'=44,'TH'=46
! => 1001Adams & SonsBath 1200Y 1
NEXT
! =>   Search
! =>   Name
! =>   Town
! =>   Limit
! =>           Adams & Sons is saved.
! => 1001Adams & SonsBath 1200Y 1
