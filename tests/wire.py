"""Helpers for the scripts that act as peers of programs under test. They find this module through PYTHONPATH."""
import os
import socket
import struct
import time


def wait_for(name):
    """Waits until the program has written this file, and returns its contents."""
    while not os.path.exists(name) or not open(name).read().strip():
        time.sleep(0.05)
    return open(name).read().strip()


def connect(port, patience=20):
    """Connects as soon as the program listens. `patience`: timeout in seconds for each answer."""
    for _ in range(400):
        try:
            return socket.create_connection(("127.0.0.1", port), patience)
        except ConnectionRefusedError:
            time.sleep(0.05)
    raise SystemExit("no service")


def crc16(text):
    """Returns the checksum that frames contain."""
    crc = 0
    for byte in text:
        crc ^= byte
        for _ in range(8):
            crc = crc >> 1 ^ (0xA001 if crc & 1 else 0)
    return crc


def windows(line, answers):
    """Acts as a client with windows of 640 x 400 pixels. Yields each request of the program as its letter and data, and
    then sends the answer for that letter."""
    line.sendall(b"hello\n")
    description = bytearray(32)
    description[11:13], description[21], description[26:30] = b"``", 13, struct.pack(">HH", 640, 400)
    answers = {"*": bytes(description), **answers}
    received = b""
    while more := line.recv(4096):
        received += more
        while True:
            received = received[max(received.find(b"\x16\x16\x16\x02"), 0):]
            if len(received) < 10 or len(received) < (size := 10 + struct.unpack(">H", received[6:8])[0]):
                break
            command, data, received = received[4], received[10:size], received[size:]
            yield chr(command & 0x7F), data
            if command < 0x80:
                data = answers.get(chr(command), b"")
                check = struct.pack(">H", crc16(data)) if data else b""
                line.sendall(b"\x16\x06" + struct.pack(">H", len(data)) + check + data)
