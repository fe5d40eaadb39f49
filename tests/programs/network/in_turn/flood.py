"""Each client sends its line and disconnects before the program has accepted any of them."""
import socket
import sys

for text, address in [(b"x", "127.0.0.1")] * 300 + [(b"customer", "127.0.0.2")]:
    with socket.create_connection(("127.0.0.1", int(sys.argv[1])), 20, (address, 0)) as peer:
        peer.sendall(text)
