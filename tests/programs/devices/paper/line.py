"""The connection between a program and its print server. Each word in the file `faults` causes one failure at the end
of a document: the answer is lost, the last piece, or the server."""
import os
import pathlib
import re
import signal
import socket
import threading
import time

faults = pathlib.Path("faults")


def next_fault():
    words = faults.read_text().split() if faults.exists() else []
    faults.write_text(" ".join(words[1:]))
    return words[0] if words else None


def carry(program):
    server = socket.socket(socket.AF_UNIX)
    fault = None

    def answer():
        while data := server.recv(65536):
            if fault and b"HTTP/1.1 200" in data:
                time.sleep(0.5)  # the document is printed before the program asks again
                break
            program.sendall(data)
        for end in (program, server):
            end.shutdown(socket.SHUT_RDWR)

    try:
        server.connect("sock")
        threading.Thread(target=answer, daemon=True).start()
        request = b""
        while data := program.recv(65536):
            request = data if data.startswith(b"POST ") else request + data
            is_document = re.search(rb"\r\n\r\n[0-9A-Fa-f]+\r\n..\x00\x06", request, re.S)
            if is_document and request.endswith(b"\r\n0\r\n\r\n"):
                fault = next_fault()
            if fault == "server":
                os.kill(int(pathlib.Path("pid").read_text()), signal.SIGKILL)
            if fault in ("server", "piece"):
                break
            server.sendall(data)
    except OSError:
        pass
    program.close()
    server.close()


threading.excepthook = lambda _: None  # one side has disconnected
listener = socket.socket(socket.AF_UNIX)
listener.bind("line")
listener.listen(20)
while True:
    threading.Thread(target=carry, args=(listener.accept()[0],), daemon=True).start()
