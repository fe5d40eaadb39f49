"""A proxy between a program and its database: it claims that each statement has 60 values more than it has, and stops
answering when there is a file called deaf."""
import os
import socket
import sys
import threading


def pass_on(source, target, change):
    text = b""
    try:
        while more := source.recv(65536):
            text += more
            while len(text) >= 4 and len(text) >= (end := 4 + int.from_bytes(text[:3], "little")):
                if not os.path.exists("deaf"):
                    target.sendall(change(text[:end]))
                text = text[end:]
    except OSError:
        pass
    target.close()


def serve(line):
    server = socket.socket(socket.AF_UNIX)
    server.connect(sys.argv[1])
    wishes = []

    def note(text):
        wishes.append(text[4])
        return text

    def lie(text):
        if text[3] == 0 and not wishes:  # the greeting offers TLS, which a proxy couldn't change
            offers = text.index(0, 5) + 14
            return text[:offers + 1] + bytes([text[offers + 1] & ~8]) + text[offers + 2:]
        if wishes and wishes[-1] == 0x16 and text[3:5] == b"\1\0":  # the answer to a prepared statement
            text = text[:11] + bytes([text[11] + 60]) + text[12:]
        return text

    threading.Thread(target=pass_on, args=(line, server, note), daemon=True).start()
    pass_on(server, line, lie)


listener = socket.create_server(("127.0.0.1", 0))
with open("port.new", "w") as told:
    told.write(f"{listener.getsockname()[1]}\n")
os.rename("port.new", "port")
while True:
    line, _ = listener.accept()
    if os.path.exists("deaf"):
        line.close()
    else:
        threading.Thread(target=serve, args=(line,), daemon=True).start()
