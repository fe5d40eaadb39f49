"""A client that draws windows, and reports a user's changes of a field in advance: first one, then two million."""
import os
import struct

from wire import connect, windows

line = connect(int(os.environ["PORT"]), 20)
times = iter((1, 2_000_000))
for command, _ in windows(line, {" ": struct.pack(">II", 0, 1 << 29), "M": b"\0\0\0asked"}):
    if command == "w" and (codes := b"c" * next(times, 0)):
        field = b"\0\1L" + struct.pack(">i", -1) + b"\0\4told\xff" + struct.pack(">I", len(codes)) + codes
        told = struct.pack(">QH", 1 << 40, 1) + field
        line.sendall(b"\0\xFD\4" + struct.pack(">I", len(told)) + told + b"\r")
