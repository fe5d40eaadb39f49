"""For the peers of programs under test, which find it by PYTHONPATH."""
import os
import socket
import time


def wait_for(name):
    """What the program writes into this file."""
    while not os.path.exists(name) or not open(name).read().strip():
        time.sleep(0.05)
    return open(name).read().strip()


def connect(port, patience=20):
    """As soon as the program listens. No answer may take more seconds than that."""
    for _ in range(400):
        try:
            return socket.create_connection(("127.0.0.1", port), patience)
        except ConnectionRefusedError:
            time.sleep(0.05)
    raise SystemExit("no service")


def crc16(text):
    """As frames have it."""
    crc = 0
    for byte in text:
        crc ^= byte
        for _ in range(8):
            crc = crc >> 1 ^ (0xA001 if crc & 1 else 0)
    return crc
