! terminals: window
! examples/order_lines.bas: saving an order without changes keeps it the same, and a new order has the same record with
! decimal points and with commas. Enter moves to the next row.
! user: key Shift+Tab
! user: key Down
! user: key Down
! user: key Enter
! user: key Alt+p
! user: key Alt+s
! user: key Alt+n
! user: type Miller
! user: key Tab
! user: key Tab
! user: type B
! user: key Tab
! user: type 10
! user: key Enter
! user: type 12
! user: key Enter
! user: key Alt+s
! user: key F4
! user: key Shift+Tab
! user: key Down
! user: key Down
! user: key Enter
! user: key Alt+p
! user: key Alt+s
! user: key Alt+n
! user: type Miller
! user: key Tab
! user: key Tab
! user: type B
! user: key Tab
! user: type 10
! user: key Enter
! user: type 12
! user: key Enter
! user: key Alt+s
! user: key F4
FOR I=1 TO 2
CALL ENV("VLT_ROOT")+"/examples/order_lines.bas"
! =>   Order
! =>   Customer                                      Date
! =>                                                     Total       0.00
! =>                                                                37.00
! =>             Order 1001 is saved.
! =>                                                                 0.00
! =>                                                                 0.00
! =>                                                                 2.50
! =>                                                                 2.50
! =>             Order 1002 is saved.
READ (1,KEY="1001")A$,B$,C$,D$; PRINT D$
READ (1,KEY=KEL(1))A$,B$,C$,D$; PRINT D$
! => Bolt M8,100,0.25,25,1;Nut M8,100,0.12,12,0;
! => Bolt M8,10,0.25,2.5,;
CLOSE (1); SET_PARAM 'DP'=44,'TH'=46
NEXT
! =>   Order
! =>   Customer                                      Date
! =>                                                     Total       0,00
! =>                                                                37,00
! =>             Order 1001 is saved.
! =>                                                                 0,00
! =>                                                                 0,00
! =>                                                                 2,50
! =>                                                                 2,50
! =>             Order 1003 is saved.
! => Bolt M8,100,0.25,25,1;Nut M8,100,0.12,12,0;
! => Bolt M8,10,0.25,2.5,;
