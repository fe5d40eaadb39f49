! The manual's programs for web services, email and backups, copied from the page. Four processes run them in one folder,
! while examples/take_orders.bas accepts orders. None gets another one's rate, email or order.
! Of several backups at the same time, one is made, and it is complete.
! beside: "$VLT_BUILD/vltwin" "$VLT_ROOT/examples/take_orders.bas" -ARG $PORT
SHELL WAIT "python3 four_at_once.py"  ! => every rate, mail, order and backup is the right one
