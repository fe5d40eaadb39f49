"""Starts a program that sends a label and ends, and reads this label in small pieces."""
import os
import socket
import subprocess
import time

SIZE = 40_000

with socket.socket() as port:
    port.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 4096)
    port.bind(("127.0.0.1", 0))
    port.listen()
    with open("label.bas", "w") as program:
        program.write(f'OPEN (1)"[tcp]127.0.0.1;{port.getsockname()[1]}"; WRITE RECORD (1)DIM({SIZE},"x"); CLOSE (1)\n')
    sender = subprocess.Popen([os.environ["VLT_BUILD"] + "/vltwin", "label.bas"], stdin=subprocess.DEVNULL)
    printer, _ = port.accept()
taken = 0
with printer:
    try:
        while piece := printer.recv(1024):
            taken += len(piece)
            printer.sendall(b"OK\r\n")
            time.sleep(0.03)
    except ConnectionError:
        pass
sender.wait()
print(taken, "bytes of", SIZE)
