! terminals: window remote
! commas
! examples/order_lines.bas: a user enters ten lines of an order by keyboard alone, with the letter of an article, a
! number, and Tab after each cell.
! user: type Miller
! user: key Tab
! user: key Tab
! user: type B
! user: key Tab
! user: type 1
! user: key Tab
! user: key Tab
! user: key Tab
! user: type N
! user: key Tab
! user: type 2
! user: key Tab
! user: key Tab
! user: key Tab
! user: type S
! user: key Tab
! user: type 3
! user: key Tab
! user: key Tab
! user: key Tab
! user: type W
! user: key Tab
! user: type 4
! user: key Tab
! user: key Tab
! user: key Tab
! user: type B
! user: key Tab
! user: type 5
! user: key Tab
! user: key Tab
! user: key Tab
! user: type N
! user: key Tab
! user: type 6
! user: key Tab
! user: key Tab
! user: key Tab
! user: type S
! user: key Tab
! user: type 7
! user: key Tab
! user: key Tab
! user: key Tab
! user: type W
! user: key Tab
! user: type 8
! user: key Tab
! user: key Tab
! user: key Tab
! user: type B
! user: key Tab
! user: type 9
! user: key Tab
! user: key Tab
! user: key Tab
! user: type N
! user: key Tab
! user: type 10
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Tab
! user: key Space
! user: key F4
CALL ENV("VLT_ROOT")+"/examples/order_lines.bas"
! The printed total follows each entry.
! =>   Order
! =>   Customer                                      Date
! =>                                                     Total       0.00
! =>                                                                 0.00
! =>                                                                 0.25
! =>                                                                 0.25
! =>                                                                 0.49
! =>                                                                 0.49
! =>                                                                 0.70
! =>                                                                 0.70
! =>                                                                 0.82
! =>                                                                 0.82
! =>                                                                 2.07
! =>                                                                 2.07
! =>                                                                 2.79
! =>                                                                 2.79
! =>                                                                 3.28
! =>                                                                 3.28
! =>                                                                 3.52
! =>                                                                 3.52
! =>                                                                 5.77
! =>                                                                 5.77
! =>                                                                 6.97
! =>             Order 1002 is saved.
READ (1,KEY="1002")N$,A$,D$,L$; PRINT A$               ! => Miller
FOR I=1 TO 10; P=POS(";"=L$); IF I=1 OR I=10 THEN PRINT L$(1,P)
L$=L$(P+1); NEXT
! => Bolt M8,1,0.25,0.25,;
! => Nut M8,10,0.12,1.2,;
