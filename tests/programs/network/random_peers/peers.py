"""Sends random bytes and damaged handshakes, and then checks that the service still answers."""
import os
import random
import socket
import ssl

from wire import connect, wait_for

COUNT = 100_000 if os.environ["VLT_TEST_LONG"] else 300
random.seed(19)


def hello(context, told=b"", **options):
    """Returns the first message of this side of a handshake."""
    told_it, says = ssl.MemoryBIO(), ssl.MemoryBIO()
    told_it.write(told)
    try:
        context.wrap_bio(told_it, says, **options).do_handshake()
    except ssl.SSLWantReadError:
        return says.read()


def spoiled(text):
    if random.random() < 0.2:
        return random.randbytes(random.randrange(3000))
    text = bytearray(text)
    for _ in range(random.choice((1, 1, 3, 30))):
        text[random.randrange(len(text))] = random.randrange(256)
    return bytes(text[:random.choice((len(text), len(text), random.randrange(len(text))))])


def tell(port, text):
    with connect(port, 60) as peer:
        try:
            peer.sendall(text)
            if random.random() < 0.5:
                peer.shutdown(socket.SHUT_WR)
        except OSError:
            pass  # the service has closed the connection already


plain, secure = int(os.environ["PORT"]), int(wait_for("port"))
client = ssl.create_default_context(cafile="c.pem")
server = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
server.load_cert_chain("own.pem")
first = hello(client, server_hostname="localhost")
answer = hello(server, first, server_side=True)
for _ in range(COUNT):
    tell(plain, random.randbytes(random.randrange(3000)))
    tell(secure, spoiled(first))
with connect(plain, 60) as peer:
    peer.sendall(b"ask\x8a1\x8a")
    print("asked, and", peer.recv(100).decode() + "ed")
    peer.sendall(b"go on\x8a1\x8a")
    peer.recv(100)

listener = socket.create_server(("127.0.0.1", 0))
with client.wrap_socket(connect(secure, 60), server_hostname="localhost") as peer:
    peer.sendall(f"{listener.getsockname()[1]:5}{COUNT}".encode())
    print(peer.recv(100).decode() + "ed by TLS")
    for _ in range(COUNT):
        victim, _ = listener.accept()
        with victim:
            try:
                victim.recv(5000)
                victim.sendall(spoiled(answer))
            except OSError:
                pass
    print("no client was fooled" if peer.recv(100) == b"0" else "clients were fooled")
