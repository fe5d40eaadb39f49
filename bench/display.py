"""Virtual display (Xvfb) and simulated key presses for benchmarks."""
import contextlib
import ctypes
import ctypes.util
import mmap
import os
import pathlib
import statistics
import subprocess
import time


@contextlib.contextmanager
def shown(folder):
    """Context manager: programs started in it use a virtual display, whose frame buffer is a file in the folder."""
    read, write = os.pipe()
    server = subprocess.Popen(["Xvfb", "-displayfd", str(write), "-screen", "0", "3200x2000x24", "-fbdir", folder],
                              pass_fds=[write], stderr=subprocess.DEVNULL)
    try:
        os.environ["DISPLAY"] = ":" + os.read(read, 20).decode().strip()
        yield
    finally:
        server.terminate()


def typed(command, folder, **settings):
    """Returns the seconds from a key press to the changed screen, while the command waits for input: the median of 15."""
    x, test = (ctypes.CDLL(ctypes.util.find_library(name)) for name in ("X11", "Xtst"))
    x.XOpenDisplay.restype = ctypes.c_void_p
    connection = ctypes.c_void_p(x.XOpenDisplay(None))
    key = x.XKeysymToKeycode(connection, ctypes.c_ulong(ord("m")))
    program = subprocess.Popen(command, stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL,
                               env=dict(os.environ, **settings))
    test.XTestFakeMotionEvent(connection, 0, 100, 150, ctypes.c_ulong(0))  # keys go to the window under the mouse
    x.XFlush(connection)
    time.sleep(2)
    times = []
    with open(pathlib.Path(folder, "Xvfb_screen0"), "rb") as file, \
            mmap.mmap(file.fileno(), 0, access=mmap.ACCESS_READ) as screen:
        upper = slice(0, len(screen) // 8)  # contains the first lines of the window
        for _ in range(15):
            before, start = screen[upper], time.perf_counter()
            for is_down in (1, 0):
                test.XTestFakeKeyEvent(connection, key, is_down, ctypes.c_ulong(0))
            x.XFlush(connection)
            while screen[upper] == before and time.perf_counter() < start + 1:
                pass
            times.append(time.perf_counter() - start)
            time.sleep(0.1)
    program.terminate()
    program.wait()
    x.XCloseDisplay(connection)
    return statistics.median(times)
