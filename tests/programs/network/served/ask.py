"""Three clients ask a port, each while the answer to the one before him is still being worked out."""
import os
import socket
import time

for _ in range(300):
    try:
        clients = [socket.create_connection(("127.0.0.1", int(os.environ["PORT"])), 30) for _ in range(3)]
        break
    except ConnectionRefusedError:
        time.sleep(.1)
for number, client in enumerate(clients):
    client.sendall(b"client %d" % number)
    time.sleep(.03)
for client in clients:
    print(client.recv(100).decode())
