import os

from wire import connect

for value in range(1, 301):
    with connect(int(os.environ["PORT"])) as line:
        line.sendall(str(value).encode())
