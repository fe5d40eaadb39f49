"""Sends prepared TLS key updates without end, and a request on another connection."""
import ctypes
import select
import ssl
import threading

from wire import connect, wait_for

COUNT = 100_000
tls = ctypes.CDLL("libssl.so.3")
for name in ("TLS_client_method", "SSL_CTX_new", "SSL_new", "BIO_new", "BIO_s_mem"):
    getattr(tls, name).restype = ctypes.c_void_p
port = int(wait_for("port"))

with connect(port, 60) as busy:
    session = ctypes.c_void_p(tls.SSL_new(ctypes.c_void_p(tls.SSL_CTX_new(ctypes.c_void_p(tls.TLS_client_method())))))
    busy.setblocking(True)  # a timeout in Python, which this library doesn't know
    tls.SSL_set_fd(session, busy.fileno())
    assert tls.SSL_connect(session) == 1
    tls.SSL_write(session, b"x", 1)
    assert tls.SSL_read(session, ctypes.create_string_buffer(9), 9) == 1
    made = ctypes.c_void_p(tls.BIO_new(ctypes.c_void_p(tls.BIO_s_mem())))
    tls.SSL_set0_wbio(session, made)
    for _ in range(COUNT):
        tls.SSL_key_update(session, 0)
        tls.SSL_do_handshake(session)
    tls.SSL_write(session, b"x", 1)  # the answer shows that everything was read
    updates = ctypes.create_string_buffer(COUNT * 40)
    size = tls.BIO_read(made, updates, len(updates))

    context = ssl.create_default_context(cafile="c.pem")
    with context.wrap_socket(connect(port, 60), server_hostname="localhost") as other:
        threading.Thread(target=busy.sendall, args=(updates.raw[:size],)).start()
        answers = 0
        while not select.select([busy], [], [], 0)[0]:
            other.sendall(b"ask")
            other.recv(100)
            answers += 1
        print("others are answered meanwhile" if answers > 20 else f"others have had {answers} answers")
        other.sendall(b"all")
