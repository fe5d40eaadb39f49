"""Starts a program, reads none of its output, and asks it to end."""
import os
import subprocess
import time

from wire import connect, wait_for

program = subprocess.Popen([os.environ["VLT_BUILD"] + "/vltwin", "talks"], stdin=subprocess.DEVNULL)
with connect(int(wait_for("port"))) as line:
    line.sendall(b"hello\r\n")
    time.sleep(2)  # until the buffers are full
    program.terminate()
    try:
        program.wait(15)
        print("ends soon")
    except subprocess.TimeoutExpired:
        print("goes on")
        program.kill()
