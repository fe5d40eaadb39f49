"""Clients connect to a port, each while the answer to the previous one is still being calculated."""
import os
import socket
import time

for _ in range(300):
    try:
        clients = [socket.create_connection(("127.0.0.1", int(os.environ["PORT"])), 30) for _ in range(5)]
        break
    except ConnectionRefusedError:
        time.sleep(.1)
slow, last = clients[3:]
for number, client in enumerate(clients[:3]):
    client.sendall(b"client %d" % number)
    time.sleep(.03)
for client in clients[:3]:
    print(client.recv(100).decode())

# longer than a callback may be delayed
for part, pause in (b"one +", 1), (b"who asks +", 5.5), (b"in parts", .1):
    slow.sendall(part)
    time.sleep(pause)
last.sendall(b"the next one")
for client in slow, last:
    print(client.recv(100).decode())
