! Whoever takes nothing at a terminal over TCP keeps no program from ending.
SHELL WAIT "python3 client.py"                              ! => ends soon
