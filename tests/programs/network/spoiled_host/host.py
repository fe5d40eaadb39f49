#!/usr/bin/env python3
"""Replaces ssh: shows a program, and after its end sends the same data repeatedly, with random damage."""
import os
import random
import subprocess
import sys
import threading
import zlib

from wire import crc16

COUNT = 100_000 if os.environ["VLT_TEST_LONG"] else 2000
MARKS = b"\x16\x16\x16"
random.seed(29)


def frame(command, code, payload):
    return (MARKS + bytes([2, command, code & 127]) + len(payload).to_bytes(2, "big")
            + crc16(payload).to_bytes(2, "big") + payload)


def frames_in(text):
    """Returns the command, code and payload of each message."""
    while (begin := text.find(MARKS)) >= 0 and len(text) >= begin + 10:
        kind, command, code = text[begin + 3:begin + 6]
        head = begin + (10 if code & 128 else 8)
        end = head + 2 + int.from_bytes(text[begin + 6:head], "big")
        payload = text[head + 2:end]
        yield command, code, zlib.decompress(payload[1:]) if kind == 0x82 else payload
        text = text[end:]


def spoiled(payload):
    payload = bytearray(payload)
    for _ in range(random.choice((0, 0, 1, 1, 2, 5))):
        at = random.randrange(len(payload) + 1)
        number = random.choice((0, 1, 2, 100, 255, 0x7FFF, 0x8000, 0xFFFE, 0xFFFF)).to_bytes(2, "big")
        text = random.choice((b"", b"\0", b"{#1}", b"\x8A" * 5, b"-" * 300, b"{[rmt]/etc/passwd}", b"9" * 40))
        payload[at:at + random.choice((0, 2, 2, 4))] = random.choice((
            number, number, number + b"\0\0", random.randbytes(1), len(text).to_bytes(2, "big") + text))
    return bytes(payload[:60_000])


program = subprocess.Popen([os.environ["VLT_ROOT"] + "/tests/without_ssh", *sys.argv[1:]], stdin=subprocess.PIPE,
                           stdout=subprocess.PIPE)


def pass_answers_on():
    while answer := os.read(0, 65536):
        try:
            os.write(program.stdin.fileno(), answer)
        except BrokenPipeError:
            pass  # the program has ended


threading.Thread(target=pass_answers_on, daemon=True).start()
seen = b""
while text := os.read(program.stdout.fileno(), 65536):
    seen += text
    ends = [at for at in (text.find(MARKS + b"\x02" + command) for command in (b"z", b"\xFA")) if at >= 0]
    sys.stdout.buffer.write(text[:min(ends, default=len(text))])  # the window stays open
    sys.stdout.buffer.flush()
known = [one for one in frames_in(seen) if one[0] & 127 != ord("z")]
for _ in range(COUNT):
    command, code, payload = random.choice(known)
    if random.random() < 0.05:
        code = random.choice(known)[1]
    sys.stdout.buffer.write(frame(command, code, spoiled(payload)))
sys.stdout.buffer.write(frame(ord("z") | 128, ord(" "), b""))
sys.stdout.buffer.flush()
open("../said", "w").write("all sent\n")
