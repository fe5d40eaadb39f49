"""Sends requests that partners never send."""
import os

from wire import connect, crc16


def frame(command, payload):
    return b"\x16\x16\x16\x02" + command + len(payload).to_bytes(2, "big") + crc16(payload).to_bytes(2, "big") + payload


def answers(*requests):
    with connect(int(os.environ["PORT"])) as line:
        for request in requests:
            line.sendall(request)
            yield line.recv(100)


# Sets "|" as the field separator of all records that the company's programs write for this client.
print("refused:", *[answer[2] for answer in answers(frame(b"$P", b"FS\0|"))])
# A web page in a browser on this machine can choose bytes in the TLS handshake, which begins like a message here.
print("heard:", *answers(b"\x16\x03\x01\x02\x00\x01" + frame(b"$C", b"\0\6double")))
# Requests the first record of a loop that isn't open: there are -1 loops.
_, answer = answers(frame(b"FO", b" \0\0\0\5stock\0\0\0\0\0\x8a"), frame(b"FR", bytes.fromhex(
    "4e2026ffffffff0000000000000002008a0000010000000000ffff0000000000014b200003413031ffffffffffff")))
print("refused:", *answer[-1:])
