"""Draws windows, and tells which pictures it gets for them."""
import os
import struct

from wire import connect, crc16

line = connect(int(os.environ["PORT"]), 20)
line.sendall(b"hello\n")
description = bytearray(32)
description[11:13], description[21], description[26:30] = b"``", 13, struct.pack(">HH", 640, 400)
answers = {"*": bytes(description), " ": struct.pack(">II", 0, 1 << 30)}
received = b""
while more := line.recv(4096):
    received += more
    while True:
        received = received[max(received.find(b"\x16\x16\x16\x02"), 0):]
        if len(received) < 10 or len(received) < (size := 10 + struct.unpack(">H", received[6:8])[0]):
            break
        command, data, received = received[4], received[10:size], received[size:]
        if chr(command & 0x7F) == "i":
            length = struct.unpack(">H", data[:2])[0]
            name, picture = data[2:2 + length].decode(), data[2 + length + 2:]
            kind = "a picture" if picture.startswith(b"\x89PNG") else picture.decode() or "nothing"
            print(f"{name}: {kind}", flush=True)
        if chr(command & 0x7F) == "w":
            line.sendall(b"\r")
        if command < 0x80:
            data = answers.get(chr(command), b"")
            check = struct.pack(">H", crc16(data)) if data else b""
            line.sendall(b"\x16\x06" + struct.pack(">H", len(data)) + check + data)
