"""Receives data by recv(SIZE) until the peer closes: receive.py PORT SIZE. The peer that sends it: PORT serve BYTES."""
import socket
import sys
import time

port = int(sys.argv[1])
if sys.argv[2] == "serve":
    listener = socket.create_server(("127.0.0.1", port))
    peer, _ = listener.accept()
    piece = b"x" * (1 << 20)
    for _ in range(int(sys.argv[3]) >> 20):
        peer.sendall(piece)
else:
    while True:
        try:
            peer = socket.create_connection(("127.0.0.1", port))
            break
        except OSError:
            time.sleep(0.01)
    received = 0
    while data := peer.recv(int(sys.argv[2])):
        received += len(data)
    print(received)
