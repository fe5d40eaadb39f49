"""200 clients of the service. Twenty of them request all 8,000 articles, twenty times in one go, and read nothing. Then a
second service gets more clients than the files that it may open."""
import os
import pathlib
import re
import resource
import socket
import subprocess
import time

from wire import connect



def start_service(prepare=None):
    with socket.socket() as free:
        free.bind(("127.0.0.1", 0))
        port = free.getsockname()[1]
    return port, subprocess.Popen([os.environ["VLT_BUILD"] + "/vltwin", os.environ["VLT_ROOT"] + "/examples/prices.bas",
                                   "-ARG", str(port)], stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL,
                                  preexec_fn=prepare)


port, service = start_service()
ALL, ONE = b"GET /prices HTTP/1.1\r\n\r\n", b"GET /prices/000007 HTTP/1.1\r\n\r\n"


def memory():
    return int(re.search(r"VmRSS:\s*(\d+)", pathlib.Path(f"/proc/{service.pid}/status").read_text())[1]) >> 10


def read_answer(line):
    """Reads an answer of the length in its header."""
    received, size = bytearray(), 1
    while len(received) < size:
        more = line.recv(1 << 20)
        assert more, "cut off"
        received += more
        if (end := received.find(b"\r\n\r\n")) > 0:
            size = end + 4 + int(re.search(rb"Length: (\d+)", received[:end])[1])
    assert received[:12] == b"HTTP/1.1 200" and len(received) == size


try:
    others = [connect(port) for _ in range(180)]
    before = memory()
    deaf = [connect(port) for _ in range(20)]
    for line in deaf:
        line.sendall(ALL * 20)
    longest = 99
    for _ in range(3):
        begun = time.monotonic()
        for line in others:
            line.sendall(ONE)
        for line in others:
            read_answer(line)
        longest = min(longest, time.monotonic() - begun)
    # A tenth of a second is usual, but the machine may be busy with other tests.
    print("nobody else waits for them" if longest < 8 else f"the others wait {longest:.1f} s")
    taken = memory() - before
    print("what waits takes less memory than the page says" if taken < 256 + 20 else f"what waits takes {taken} MB")
    read_answer(deaf[7])
    print("who takes his answer later has all of it")
finally:
    service.kill()

port, service = start_service(lambda: resource.setrlimit(resource.RLIMIT_NOFILE, (40, 40)))
try:
    crowd = [connect(port) for _ in range(60)]
    time.sleep(0.5)  # until it can open no more files
    for line in crowd:
        line.close()
    line = connect(port)
    line.sendall(ONE)
    read_answer(line)
    print("who comes after too many is answered")
finally:
    service.kill()
