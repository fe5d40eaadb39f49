"""The service of examples/prices.bas with socket and selectors, and the articles in memory: prices.py PORT"""
import json
import selectors
import socket
import sys

articles = {"NUT": ("Wing nut", 0.12), "BOLT": ("Bolt 6 x 40", 0.35)}


def shown(code):
    name, price = articles[code]
    return {"code": code, "name": name, "price": price}


def answer(request):
    path = request.split(b" ", 2)[1].decode()
    status = "200 OK"
    if path == "/prices":
        body = [shown(code) for code in articles]
    elif path[8:] in articles:
        body = shown(path[8:])
    else:
        status, body = "404 Not Found", {"error": "no such article"}
    text = json.dumps(body).encode()
    return (f"HTTP/1.1 {status}\r\nContent-Type: application/json; charset=utf-8\r\n"
            f"Content-Length: {len(text)}\r\n\r\n").encode() + text


ready = selectors.DefaultSelector()
listener = socket.create_server(("", int(sys.argv[1])), backlog=4096)
listener.setblocking(False)
ready.register(listener, selectors.EVENT_READ)
so_far = {}
while True:
    for key, _ in ready.select():
        peer = key.fileobj
        if peer is listener:
            peer, _ = listener.accept()
            peer.setblocking(False)
            ready.register(peer, selectors.EVENT_READ)
            so_far[peer] = b""
            continue
        try:
            piece = peer.recv(4096)
        except OSError:
            piece = b""
        if not piece:
            ready.unregister(peer)
            peer.close()
            del so_far[peer]
            continue
        *requests, so_far[peer] = (so_far[peer] + piece).split(b"\r\n\r\n")
        for request in requests:
            peer.sendall(answer(request))
