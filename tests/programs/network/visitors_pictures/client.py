"""A client that draws windows, and prints which pictures it gets for them."""
import os
import struct

from wire import connect, windows

line = connect(int(os.environ["PORT"]), 20)
for command, data in windows(line, {" ": struct.pack(">II", 0, 1 << 30)}):
    if command == "i":
        length = struct.unpack(">H", data[:2])[0]
        name, picture = data[2:2 + length].decode(), data[2 + length + 2:]
        kind = "a picture" if picture.startswith(b"\x89PNG") else picture.decode() or "nothing"
        print(f"{name}: {kind}", flush=True)
    if command == "w":
        line.sendall(b"\r")
