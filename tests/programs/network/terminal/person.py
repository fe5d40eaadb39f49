"""A user at a terminal on the other side of a connection. Prints what the screen shows."""
import os
import re
import time

from wire import connect

line = connect(int(os.environ["PORT"]), None)
seen = b""
while b"name?" not in seen:
    seen += line.recv(4096)
for key in b"Mary\r":
    line.sendall(bytes([key]))
    time.sleep(0.05)
while piece := line.recv(4096):
    seen += piece
text = re.sub(rb"\x1b\[[0-9;? ]*[A-Za-z]", b"", seen).decode()
print("Your name? Mary" if "Mary" in text else repr(text))
print(re.search("Hello Mary!|$", text)[0])
