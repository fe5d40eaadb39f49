"""Sends 100 bytes and waits for the answer: PORT ROUNDS is the client, PORT alone the server."""
import socket
import sys
import time

port = int(sys.argv[1])
if len(sys.argv) > 2:
    while True:
        try:
            peer = socket.create_connection(("127.0.0.1", port))
            break
        except OSError:
            time.sleep(0.01)
    peer.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
    for _ in range(int(sys.argv[2])):
        peer.sendall(b"x" * 100)
        peer.recv(4096)
else:
    listener = socket.create_server(("127.0.0.1", port))
    peer, _ = listener.accept()
    peer.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
    while data := peer.recv(4096):
        peer.sendall(data)
