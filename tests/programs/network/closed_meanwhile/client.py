"""A client that draws windows, and never answers a message box. The file "asked" shows that there is one."""
import os
import struct

from wire import connect, windows

line = connect(int(os.environ["PORT"]))
for command, _ in windows(line, {" ": struct.pack(">II", 0, 0)}):
    if command == "?":
        open("asked", "w").close()
        break
while line.recv(4096):
    pass
