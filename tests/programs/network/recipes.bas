! The recipes for web services and mails, as people copy them from the page: four programs at once in one folder, and the
! service that takes orders beside them. Nobody gets a colleague's rate, mail or order.
! Of several backups one is made, and whole.
! beside: "$VLT_BUILD/vltwin" "$VLT_ROOT/examples/take_orders.bas" -ARG $PORT
SHELL WAIT "python3 four_at_once.py"  ! => every rate, mail, order and backup is the right one
