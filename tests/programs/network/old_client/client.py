"""A client that knows only the first protocol version, and prints the requests that it gets."""
import os
import re
import struct

from wire import connect, crc16

line = connect(int(os.environ["PORT"]), None)


def answer(data=b""):
    line.sendall(b"\x16\x06" + struct.pack(">H", len(data)) + (struct.pack(">H", crc16(data)) if data else b"") + data)


def texts(data):
    while data:
        size = struct.unpack(">H", data[:2])[0]
        yield data[2 : 2 + size].decode()
        data = data[2 + size :]


received, typed = b"", False
while True:
    received = received[max(received.find(b"\x16\x16\x16\x02"), 0) :]  # skips the output for a plain terminal
    if len(received) < 10 or len(received) < 10 + struct.unpack(">H", received[6:8])[0]:
        more = line.recv(4096)
        if not more:
            break
        received += more
        continue
    assert received[:4] == b"\x16\x16\x16\x02", received
    command, code, size, check = chr(received[4]), chr(received[5]), *struct.unpack(">HH", received[6:10])
    data, received = received[10 : 10 + size], received[10 + size :]
    assert crc16(data) == check
    if command == "*":
        print("* level 0")
        answer(bytes(9) + b"\x08\x10\x60\x60" + bytes(8) + b"\xff" + bytes(4) + struct.pack(">HH", 640, 400) + bytes(2))
    elif command == "P":
        if not typed:
            print("P", re.sub("\x1b(..)", r"[\1]", data.decode()))
        if data.endswith(b"Name: "):
            typed = True
            line.sendall(b"Ann\r")
    elif command == "?":
        print("?", " | ".join(texts(data)))
        answer(b"YES")
    elif command == "B" and code == "-":
        print("B - refused")
        line.sendall(b"\x16\x18\x41")
    elif command == "B":
        print("B", data[:2].hex(), data[2:3].hex(), data[3:7].hex(), data[7:].decode())
        answer()
    else:
        print(command)
        answer()
