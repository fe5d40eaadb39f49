"""Various clients: silent ones, slow ones, one that only listens, and one that never reads."""
import os
import socket
import ssl
import time

from wire import connect, wait_for

secure = int(wait_for("port"))
silent = [connect(secure) for _ in range(200)]
begin = time.time()
context = ssl.create_default_context(cafile="c.pem")
with context.wrap_socket(connect(secure), server_hostname="localhost") as peer:
    peer.sendall(b"anybody there?")
    answered = peer.recv(100) == b"anybody there?"
print("200 say nothing, and the next is answered", "in time" if answered and time.time() - begin < 5 else "late")
for peer in silent:
    peer.close()

port = int(os.environ["PORT"])
peer = connect(port)
for piece in (b"su", b"m 2 ", b"3\n"):
    peer.sendall(piece)
    time.sleep(0.1)
print("asked by halves:", peer.recv(100).decode().strip())
peer.close()

peer = connect(port)
peer.sendall(b"sum 3 4\n")
peer.shutdown(socket.SHUT_WR)
print("stopped sending, and got:", peer.recv(100).decode().strip())
peer.close()

deaf = connect(port)
deaf.sendall(b"everything\n")
peer = connect(port)
peer.sendall(b"sum 4 5\n")
print("the next one after him who reads nothing:", peer.recv(100).decode().strip())


def talk_on(command):
    """Returns how much data arrives at a client that reads slowly and sends at the same time."""
    with socket.socket() as peer:
        peer.setsockopt(socket.SOL_SOCKET, socket.SO_RCVBUF, 9000)
        peer.connect(("127.0.0.1", port))
        peer.sendall(command + b"\n")
        heard = 0
        while piece := peer.recv(100_000):
            heard += len(piece)
            peer.sendall(b"and then " * 9)
        return heard


print("talks on when all is said, and hears", talk_on(b"long"))
print("also when the program has ended:", talk_on(b"end"))
