"""Draws windows, and tells of a field what somebody did there: one thing first, then two million."""
import os
import struct

from wire import connect, crc16

line = connect(int(os.environ["PORT"]), 20)
line.sendall(b"hello\n")
description = bytearray(32)
description[11:13], description[21], description[26:30] = b"``", 13, struct.pack(">HH", 640, 400)
answers = {"*": bytes(description), " ": struct.pack(">II", 0, 1 << 29), "M": b"\0\0\0asked"}
times = iter((1, 2_000_000))
received = b""
while more := line.recv(4096):
    received += more
    while True:
        received = received[max(received.find(b"\x16\x16\x16\x02"), 0):]
        if len(received) < 10 or len(received) < (size := 10 + struct.unpack(">H", received[6:8])[0]):
            break
        command, received = received[4], received[size:]
        if chr(command & 0x7F) == "w" and (codes := b"c" * next(times, 0)):
            field = b"\0\1L" + struct.pack(">i", -1) + b"\0\4told\xff" + struct.pack(">I", len(codes)) + codes
            told = struct.pack(">QH", 1 << 40, 1) + field
            line.sendall(b"\0\xFD\4" + struct.pack(">I", len(told)) + told + b"\r")
        elif command < 0x80:
            data = answers.get(chr(command), b"")
            check = struct.pack(">H", crc16(data)) if data else b""
            line.sendall(b"\x16\x06" + struct.pack(">H", len(data)) + check + data)
