"""Begins in plain text and switches to TLS, as a mail server and as its client, and reconnects with an old session."""
import os
import socket
import ssl

from wire import wait_for

listener = socket.create_server(("127.0.0.1", int(os.environ["PORT"])))
wait_for("ready")
server = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
server.load_cert_chain("own.pem")
client = ssl.create_default_context(cafile="c.pem")
client.load_cert_chain("own.pem")

peer, _ = listener.accept()
peer.sendall(b"220 ready")
if peer.recv(100) == b"STARTTLS":
    peer.sendall(b"go ahead")
    with server.wrap_socket(peer, server_side=True) as secure:
        print("by TLS:", secure.recv(100).decode())
        secure.sendall(b"235 welcome")
for _ in range(3):  # clients without TLS
    peer, _ = listener.accept()
    with peer:
        peer.sendall(b"220 ready")
        print("a handshake" if peer.recv(100)[0] == 0x16 else "plain text")

port = int(wait_for("port"))
peer = socket.create_connection(("127.0.0.1", port))
peer.sendall(b"STARTTLS")
peer.recv(100)
with client.wrap_socket(peer, server_hostname="localhost") as secure:
    secure.sendall(b"password")
    print("answered", secure.recv(100).decode())

port = int(wait_for("secure_port"))
for version in ssl.TLSVersion.TLSv1_2, ssl.TLSVersion.TLSv1_3:
    client.maximum_version = version
    session = None
    for _ in range(2):
        with client.wrap_socket(socket.create_connection(("127.0.0.1", port)), server_hostname="localhost",
                                session=session) as secure:
            secure.sendall(b"ask")
            answer = secure.recv(100).decode()
            session = secure.session
            if secure.session_reused:
                print(answer, "again")
