! A terminal over TCP that doesn't read its data doesn't keep the program from ending.
SHELL WAIT "python3 client.py"                              ! => ends soon
