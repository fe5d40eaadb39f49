"""Asks as partners never do."""
import os

from wire import connect, crc16


def answer(wish, before=b""):
    """To a wish for "$", behind other bytes."""
    with connect(int(os.environ["PORT"])) as line:
        line.sendall(before + b"\x16\x16\x16\x02$" + wish[:1] + len(wish[1:]).to_bytes(2, "big")
                     + crc16(wish[1:]).to_bytes(2, "big") + wish[1:])
        return line.recv(100)


# "|" between the fields of all records that the firm's programs write for him.
print("refused:", answer(b"PFS\0|")[2])
# A page in a browser of this machine chooses bytes within the handshake of TLS, which begins as a frame does.
print("heard:", answer(b"C\0\6double", b"\x16\x03\x01\x02\x00\x01"))
