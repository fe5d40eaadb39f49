"""Simulates many clients, and measures their cost and the response time."""
import os
import ssl
import threading
import time

from wire import connect, wait_for

IS_MEASURED = not os.path.realpath(os.environ["VLT_BUILD"]).endswith("sanitize")  # sanitizers need more memory


def ask():
    """Returns the memory use of the service in KB."""
    regular.sendall(b"?")
    return int(regular.recv(100))


def costs(peers, limit):
    grown = (ask() - before) / len(peers)
    return f"less than {limit} KB each" if grown < limit or not IS_MEASURED else f"{grown} KB each"


plain, secure = int(os.environ["PORT"]), int(wait_for("port"))
context = ssl.create_default_context(cafile="c.pem")


def connect_by_tls():
    return context.wrap_socket(connect(secure), server_hostname="localhost")


hesitant, begun = connect(secure), time.monotonic()
regular = connect(plain)
first = connect_by_tls()
ask(), ask()

before = ask()
silent = [connect(plain) for _ in range(900)]
time.sleep(0.3)
print("900 who say nothing:", costs(silent, 1))
before = ask()
silent_by_tls = [connect_by_tls() for _ in range(100)]
time.sleep(0.3)
print("100 who say nothing by TLS:", costs(silent_by_tls, 32))

before, ends = ask(), time.monotonic() + 1


def flood():
    with connect(plain) as peer:
        while time.monotonic() < ends:
            peer.sendall(b"x" * 100_000)


floods = [threading.Thread(target=flood) for _ in range(3)]
for one in floods:
    one.start()
longest = 0.0
while time.monotonic() < ends:
    silent[0].sendall(b"x")
    begin = time.monotonic()
    grown = ask() - before
    longest = max(longest, time.monotonic() - begin)
    time.sleep(0.02)
print("one that sends letter by letter, three that never stop: others are answered",
      "in time" if longest < 2 else f"after {longest} s")
print("nothing has grown" if grown < 2000 or not IS_MEASURED else f"{grown} KB more")
is_dropped = hesitant.recv(100) == b""
waited = time.monotonic() - begun
print("who never finishes his handshake is dropped after",
      "ten seconds" if is_dropped and 9 < waited < 15 else f"{waited} s")
os.close(first.detach())  # without the closing message of TLS
for one in floods:
    one.join()
