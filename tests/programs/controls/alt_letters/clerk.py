"""Presses the same random keys in a text terminal, all at once and one by one, and in a window, here and over ssh://. The
results must be the same. To examine a failed run: clerk.py SEED KEYS"""
import concurrent.futures
import os
import pathlib
import random
import subprocess
import sys
import tempfile
import time

HERE = pathlib.Path(__file__).resolve().parent
PROGRAM = os.environ["VLT_BUILD"] + "/vltwin"
TMUX_KEYS = {"Backspace": "BSpace", "Shift+Tab": "BTab", "Space": "Space"}


ITEMS = {"n": "New", "k": "Keep", "w": "Window"}


def random_keys(seed, count):
    chosen = random.Random(seed)
    kinds = {lambda: [chosen.choice("abcdefghiknoswy")]: 6,
             lambda: ["Alt+" + chosen.choice("cyndkzö")]: 2,
             lambda: ["Alt+s", *chosen.choices(["Alt+c", "Alt+d", "Alt+z", "x", "Tab"], k=chosen.randint(0, 2)),
                      chosen.choice(["Alt+y", "Alt+n"])]: 2,
             lambda: ["Alt+o", chosen.choice([*ITEMS])]: 1,
             lambda: [chosen.choice(["Tab", "Tab", "Shift+Tab", "Backspace"])]: 1}
    keys = [key for kind in chosen.choices([*kinds], kinds.values(), k=count) for key in kind()]
    return ["a", "Enter", *keys, "Alt+d", "Alt+s", "Alt+y", "F4"]  # these close whatever is open


def in_text(keys, at_once, folder, program):
    def tmux(*words):
        return subprocess.run(["tmux", "-L", "alt" + folder.name, "-f", "/dev/null", *words], capture_output=True,
                              text=True, cwd=folder).stdout

    def await_text(text):
        for _ in range(400):
            if text in tmux("capture-pane", "-p"):
                return
            time.sleep(.05)
        sys.exit(f"never shown: {text}\n" + tmux("capture-pane", "-p"))

    names = [TMUX_KEYS.get(key, key.replace("Alt+", "M-")) for key in keys]
    tmux("new-session", "-d", "-x", "80", "-y", "25", f"LC_ALL=C.UTF-8 {PROGRAM} {program}; echo ended; sleep 60")
    try:
        await_text("Orders")
        if at_once:
            tmux("send-keys", *names)
        for name in [] if at_once else names:
            tmux("send-keys", name)
            time.sleep(.05)
        await_text("ended")
    finally:
        tmux("kill-server")


def in_window(keys, _, folder, program):
    """Opens menus by clicks: without a desktop, Alt no longer opens them after a message box."""
    steps = ["type " + key if len(key) == 1 else "key " + key for key in keys]
    for at, key in enumerate(keys):
        if key == "Alt+o":
            steps[at:at + 2] = ["menu Order/" + ITEMS[keys[at + 1]], ""]
    (folder / "steps").write_text("\n".join(filter(None, steps)) + "\n")
    settings = dict(os.environ, VLTTERM="window", VLTUSER="steps", QT_QPA_PLATFORM="offscreen")
    subprocess.run([PROGRAM, program], cwd=folder, env=settings, stdout=subprocess.DEVNULL, check=False)


def stored(way, host, at_once, keys):
    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name)
        way(keys, at_once, folder, host + str(HERE / "orders"))
        return (folder / "stored").read_text(errors="replace")


if __name__ == "__main__":
    seed = int(sys.argv[1]) if len(sys.argv) > 1 else random.randrange(10 ** 6)
    keys = random_keys(seed, int(sys.argv[2]) if len(sys.argv) > 2 else 60)
    os.environ["VLTSSH"] = os.environ["VLT_ROOT"] + "/tests/without_ssh"
    ways = [(way, host, at_once) for way, at_once in ((in_text, True), (in_text, False), (in_window, False))
            for host in ("", "ssh://guest@here/")]
    with concurrent.futures.ThreadPoolExecutor() as all_ways:
        texts = list(all_ways.map(lambda way: stored(*way, keys), ways))
    if len({*texts}) == 1:
        print("the same everywhere")
    else:
        print("seed", seed, keys)
        for (way, host, at_once), text in zip(ways, texts):
            print(way.__name__, host, "all at once" if at_once else "one by one", text.split("\n"))
