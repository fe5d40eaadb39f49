"""Connects to the program six times, with a plain terminal and with windows, and tries to get a prompt."""
import os
import re
import struct

from wire import connect, crc16

WISH = b'SHELL WAIT "touch pwned"\r'


def answer(line, data=b""):
    line.sendall(b"\x16\x06" + struct.pack(">H", len(data)) + (struct.pack(">H", crc16(data)) if data else b"") + data)


def frames(line):
    """Yields each request of a program that draws windows, until it ends."""
    received = b""
    while True:
        received = received[max(received.find(b"\x16\x16\x16\x02"), 0):]
        size = 10 + struct.unpack(">H", received[6:8])[0] if len(received) >= 10 else 11
        if len(received) >= size:
            yield chr(received[4]), received[10:size]
            received = received[size:]
        elif more := line.recv(4096):
            received += more
        else:
            return


def shown_in_windows(line):
    shown = b""
    for command, data in frames(line):
        if command == "P":
            shown += data
            if data.endswith(b"Name: "):  # Ctrl+C, input for the debugger's window, Ctrl+Break, end of input
                line.sendall((b"\0\x80\xFA\xC4" * 12 + b"\0\xFD\2") + WISH * 3)
        elif command == "*":
            answer(line, bytes(9) + b"\x08\x10\x60\x60" + bytes(8) + b"\xff" + bytes(4)
                   + struct.pack(">HH", 640, 400) + bytes(2))
        else:
            answer(line)
    return shown


def shown_plainly(line):
    shown, is_asked = b"", False
    while more := line.recv(4096):
        shown += more
        if b"Name:" in shown and not is_asked:
            is_asked = True
            line.sendall(b"\3" * 12 + WISH * 3)
    return re.sub(rb"\x1b\[[0-9;?]*[A-Za-z]|\x1b.", b"", shown)


for show in (shown_in_windows, shown_plainly):
    for how in ("typed", "stopped", "failed"):
        text = show(connect(int(os.environ["PORT"]), 20)).decode("latin-1")
        print(how, "a prompt" if re.search(r"[0-9-]>", text) else "no prompt",
              "a line" if "ESCAPE" in text or "ZERO" in text else "no line")
