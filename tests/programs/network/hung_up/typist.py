"""A client of the first protocol version, whose user types before the program ends and while it prints its last output."""
import concurrent.futures
import os
import socket
import struct
import subprocess
import tempfile

from wire import connect, crc16, wait_for

ENDS = ["END", "QUIT", "STOP", "START", "A=1/0", 'REDIRECT; PRINT "at home"']
DESCRIPTION = bytes(9) + b"\x08\x10\x60\x60" + bytes(8) + b"\xff" + bytes(4) + struct.pack(">HH", 640, 400) + bytes(2)


def answer(data=b""):
    return b"\x16\x06" + struct.pack(">H", len(data)) + (struct.pack(">H", crc16(data)) if data else b"") + data


def type_on(line):
    received, is_asked = b"", False
    while more := line.recv(4096):
        received += more
        if not is_asked and b"Name: " in received:
            is_asked = True
            line.sendall(b"Ann\r" + b" " * 60)
        while (at := received.find(b"\x16\x16\x16\x02")) >= 0 and len(received) >= at + 10:
            end = at + 10 + struct.unpack(">H", received[at + 6 : at + 8])[0]
            if len(received) < end:
                break
            command, received = received[at + 4 : at + 5], received[end:]
            if command == b"*":
                line.sendall(answer(DESCRIPTION))
            if command == b"z":  # the other requests need no answer
                line.sendall(b" " * 900 + answer())


def play(end, is_elsewhere):
    """Returns how the program ends, and what it prints on its own machine."""
    ask = f'INPUT "Name: ",A$; PRINT "Hello"; {end}\n'
    command = [os.environ["VLT_BUILD"] + "/vltwin", "asks.bas"]
    with tempfile.TemporaryDirectory(dir=".") as folder:
        def start(**how):
            return subprocess.Popen(command, cwd=folder, stderr=subprocess.DEVNULL, **how)

        with open(folder + "/asks.bas", "w") as program:
            if not is_elsewhere:
                program.write('OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; READ_DATA FROM KEF(1),SEP=";" TO *,PORT$\n'
                              'SERIAL "port"; OPEN LOCK (2)"port"; PRINT (2)PORT$; CLOSE (2)\n'
                              'READ (1)A$; REDIRECT 1; TERMINAL WINDOW (0)80,25\n')
            program.write(ask)
        if is_elsewhere:
            line, there = socket.socketpair()
            with there:
                process = start(stdin=there, stdout=there, env=dict(os.environ, VLTTERM="remote"))
        else:
            process = start(stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, text=True)
            line = connect(int(wait_for(folder + "/port")))
        with line:
            line.settimeout(60)
            type_on(line)
        printed = process.communicate()[0] or ""
        return f"{'elsewhere, ' if is_elsewhere else ''}{end}: {process.returncode} {printed.strip()}".strip()


games = [(end, False) for end in ENDS] + [(end, True) for end in ("END", "START", "A=1/0")]
with concurrent.futures.ThreadPoolExecutor() as pool:
    for told in pool.map(lambda game: play(*game), games):
        print(told)
