#!/usr/bin/env python3
"""A user at a text terminal, who presses the next of the given keys when nothing has changed there for a second. The first
key waits until the program shows something: on a busy machine that takes longer, and Ctrl+C would end the program."""
import os
import pty
import select
import sys
import time

NAMES = {b"ctrl-c": b"\x03", b"escape": b"\x1b", b"left": b"\x1b[D", b"enter": b"\r"}
keys = [key.encode() for key in sys.argv[1].split(",")]
process, terminal = pty.fork()
if process == 0:
    os.environ["TERM"] = "xterm"
    os.execvp(sys.argv[2], sys.argv[2:])
patience = None
while True:
    try:
        if select.select([terminal], [], [], patience)[0]:
            patience = 1.2
            if not os.read(terminal, 65536):
                break
        else:
            for key in keys[0].split():
                os.write(terminal, NAMES[key])
                time.sleep(0.1)
            keys = keys[1:] + keys[:1]
    except OSError:  # the program has ended
        break
sys.exit(os.waitstatus_to_exitcode(os.waitpid(process, 0)[1]))
