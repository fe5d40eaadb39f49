"""A partner, and a connection that breaks after the partner has answered the request whose letters are in the file "cut":
this answer is lost."""
import os
import socket
import subprocess
import threading

from wire import connect

with socket.create_server(("127.0.0.1", 0)) as free:
    port = free.getsockname()[1]
subprocess.Popen([os.environ["VLT_BUILD"] + "/vltwin", f"-A:[tcp];{port}", "public"])


def serve(program, partner):
    with program, partner:
        while request := program.recv(65536):
            partner.sendall(request)
            answer = partner.recv(65536)
            if request[4:6] == open("cut", "rb").read().strip():
                return
            program.sendall(answer)


listener = socket.create_server(("127.0.0.1", int(os.environ["PORT"])))
while True:
    threading.Thread(target=serve, args=(listener.accept()[0], connect(port)), daemon=True).start()
