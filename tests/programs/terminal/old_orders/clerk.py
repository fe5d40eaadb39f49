"""A fast typist with an old order form: new values over old ones, corrections, pauses in the middle of a word, F1 to go
back, and keys that arrive before the program asks. The program must store the intended values and show them on the
screen. To examine a failed run: clerk.py text|window SEED ORDERS [HOST]"""
import concurrent.futures
import os
import pathlib
import random
import re
import subprocess
import sys
import tempfile
import time

HERE = pathlib.Path(__file__).resolve().parent
PROGRAM = os.environ["VLT_BUILD"] + "/vltwin"
TMUX_KEYS = {"Backspace": "BSpace", "Delete": "DC", "PageDown": "NPage", "Ctrl+u": "C-u"}
PAUSE = "pause"


class Line:
    """The text on the screen while the user corrects it: letters are deleted at random positions, and others typed."""

    def __init__(self, text, letters, fits, end=None):
        self.text, self.letters, self.fits = text, letters, fits
        self.end = len(text) if end is None else end  # the end of the typed text

    def correct(self, random):
        keys = []
        for _ in range(random.randint(1, 2)):
            at = random.randint(0, self.end)
            keys.append(["Home"] + ["Right"] * at if random.random() < .5 else ["End"] + ["Left"] * (self.end - at))
            for _ in range(random.randint(0, 4)):
                back = random.random() < .7
                keys.append(["Backspace" if back else "Delete"])
                at = self.erase(at, back)
            for letter in random.choices(self.letters, k=random.randint(0, 4)):
                after = self.typed(at, letter)
                if after:
                    keys.append(letter)
                    self.text, at = after
            self.end = len(self.text)
        return keys

    def erase(self, at, back):
        first = at - back
        if 0 <= first < len(self.text):
            self.text = self.text[:first] + self.text[first + 1:]
            return first
        return at

    def typed(self, at, letter):
        after = self.text[:at] + letter + self.text[at:]
        return (after, at + 1) if self.fits(after) else None


class Amount(Line):
    """The decimal point stays between two digits."""

    def erase(self, at, back):
        first = at - back
        if re.match(r"\d\.\d", self.text[max(0, first - 1):]) and first > 0:
            return super().erase(at - 1, True) if back else at
        return super().erase(at, back)


class Places(Line):
    """The digits of a mask. A deleted position is a space here, and a 0 for the program if more digits follow."""

    def __init__(self, value, mask):
        self.mask = mask
        digits = iter(value)
        text = "".join(next(digits, " ") if c == "0" else c for c in mask)
        super().__init__(text, "0123456789", None, self.last(text))

    def last(self, text):
        return max((i + 1 for i, c in enumerate(text) if c.isdigit()), default=0)

    def correct(self, random):
        keys = []
        for _ in range(random.randint(1, 2)):
            at = random.randint(0, len(self.mask))  # also after the typed text
            keys.append(["Home"] + ["Right"] * at)
            for _ in range(random.randint(0, 4)):
                keys.append(["Backspace"])
                at = min(at, self.last(self.text))
                places = [i for i in range(at) if self.mask[i] == "0"]
                if places:
                    at = places[-1]
                    self.text = self.text[:at] + " " + self.text[at + 1:]
            for digit in random.choices("0123456789", k=random.randint(0, 3)):
                at = min(at, self.last(self.text))
                places = [i for i in range(at, len(self.mask)) if self.mask[i] == "0"]
                if places:
                    keys.append(digit)
                    self.text = self.text[:places[0]] + digit + self.text[places[0] + 1:]
                    at = places[0] + 1
        return keys

    def value(self):
        typed = self.text[:self.last(self.text)]
        return "".join(c.replace(" ", "0") for c, place in zip(typed, self.mask) if place == "0")


class Text:
    """A field without a mask. The user types after the old text, or deletes it."""

    def __init__(self, length):
        self.length, self.value = length, ""

    def stored(self):
        return self.value.ljust(self.length)

    def shown(self):
        return self.value.rstrip()

    def word(self, random, least=1):
        letters = "ABCdefghi mnoprstu 0123456789&-./"
        return "".join(random.choice(letters) for _ in range(random.randint(least, self.length + 2)))

    def fill(self, random):
        text = self.value
        keys = []

        def add(word):
            nonlocal text
            keys.append(word)
            text = (text + word)[:max(self.length, len(text))]

        if text and random.random() < .3:
            line = Line(text, "ABCdefghi mnoprstu", lambda after: len(after) <= self.length)
            keys += line.correct(random)
            self.value = line.text.rstrip()
            return keys
        if text and random.random() < .7:
            keys.append(["Ctrl+u"])
            text = ""
        for _ in range(random.randint(1, 3)):
            add(self.word(random))
            if random.random() < .4:
                count = random.randint(1, 4)
                keys.append(["Backspace"] * count)
                text = text[:-count]
        if random.random() < .3 and text:
            keys.append(["Home", "Delete"])
            text = text[1:]
        self.value = text.rstrip()
        return keys


class Digits:
    """A string after a mask of digits: the user types over a full one."""

    def __init__(self, length, parts, mask):
        self.length, self.parts, self.mask, self.value = length, parts, mask, ""

    def stored(self):
        return self.value.ljust(self.length)

    def shown(self):
        if self.mask == "#####":
            return self.value.rjust(5).strip()
        digits = iter(self.value.ljust(self.length, "0"))
        return "".join(next(digits) if c == "0" else c for c in self.mask)

    def fill(self, random):
        if self.value and random.random() < .3:
            if self.mask == "#####":
                line = Line(self.value, "0123456789", lambda after: len(after) <= self.length)
                keys = line.correct(random)
                self.value = line.text
            else:
                line = Places(self.value, self.mask)
                keys = line.correct(random)
                self.value = line.value()
            return keys
        if self.value and random.random() < .3:  # only the last digits
            count = random.randint(1, min(3, len(self.value)))
            new = "".join(random.choice("0123456789") for _ in range(count))
            self.value = self.value[:-count] + new
            return [["Backspace"] * count, new]
        keys = [["Ctrl+u"]] if 0 < len(self.value) < self.length else []
        parts = [str(random.randint(10 ** (n - 1), 10 ** n - 1)) for n in self.parts]
        if len(parts) == 1 and random.random() < .4:
            parts[0] = parts[0][:random.randint(1, self.length)]
        self.value = "".join(parts)
        return keys + [random.choice(["/", ""]).join(parts)]


class Number:
    def __init__(self, most, decimals, hasSign=False, mask=True):
        self.most, self.decimals, self.has_sign, self.mask, self.value = most, decimals, hasSign, mask, 0

    def stored(self):
        text = f"{abs(self.value) / 100:.2f}".rstrip("0").rstrip(".")
        return ("-" if self.value < 0 else " ") + text

    def shown(self):
        if not self.mask:
            return self.value / 100
        text = f"{abs(self.value) / 100:,.{self.decimals}f}"
        return text + ("-" if self.value < 0 else "")

    def fill(self, random):
        if self.has_sign and self.value and random.random() < .15:
            self.value = -abs(self.value)
            return ["-"]
        if self.value and random.random() < .3:
            return self.correct(random)
        value = random.randint(0, self.most)
        text = str(value)
        if self.decimals and random.random() < .6:
            cents = random.randint(0, 99)
            text, value = f"{value}.{cents:02}", value + cents / 100
        if self.has_sign and value and random.random() < .2:
            text, value = "-" + text, -value
        self.value = round(value * 100)
        if random.random() < .3:  # an error in the last digit
            return [text[:-1] + random.choice("0123456789"), ["Backspace"], text[-1]]
        return [text]


    def correct(self, random):
        def fits(text):
            number = re.fullmatch(r"-?0*(\d*)(\.(\d*))?", text)
            return number and len(number[1]) <= 5 and len(number[3] or "") <= self.decimals and (
                self.decimals or not number[2]) and (self.has_sign or text[0] != "-")

        offered = self.stored().strip()
        if self.mask:
            offered = f"{self.value / 100:.{self.decimals}f}"
        line = (Amount if self.mask else Line)(offered, "0123456789." + "-" * self.has_sign, fits)
        keys = line.correct(random)
        if not re.search(r"\d", line.text):
            keys += [["Ctrl+u", "End"] + ["Backspace"] * len(line.text), "7"]
            line.text = "7"
        self.value = round(float(line.text) * 100)
        return keys


class Clerk:
    def __init__(self, seed, orders):
        self.random = random.Random(seed)
        self.fields = [Text(6), Text(20), Digits(8, [2, 2, 4], "00/00/0000"), Digits(5, [5], "#####"), Text(10),
                       Number(99999, 0), Number(99999, 2, True), Number(99999, 2, mask=False)]
        self.orders = [self.order() for _ in range(orders)]  # keys, the record, the screen

    def order(self):
        keys, at = [], 0
        while at < len(self.fields):
            if self.random.random() < .75:
                for piece in self.fields[at].fill(self.random):
                    keys.append(piece)
                    if self.random.random() < .04:
                        keys.append(PAUSE)
            back = self.random.random() < .08
            keys.append(["F1" if back else "Enter"])
            at = max(0, at - 1) if back else at + 1
        record = "|".join(field.stored() for field in self.fields)
        return keys, record, [field.shown() for field in self.fields]

    def any_key(self):
        return self.random.choice([["PageDown"], ["Enter"], ["F4"], ["Down"], " "])


def is_shown(lines, wanted):
    for line, text in zip(lines[2:10], wanted):
        seen = line[15:].strip()
        if isinstance(text, float) and (not re.fullmatch(r"[\d.]+", seen) or float(seen) != text):
            return f"{seen!r} and not {text}"
        if isinstance(text, str) and seen != text.strip():
            return f"{seen!r} and not {text!r}"
    return ""


def type_in_text(clerk, program, folder, settings):
    socket = f"clerk{os.getpid()}"

    def tmux(*words):
        return subprocess.run(["tmux", "-L", socket, "-f", "/dev/null", *words], capture_output=True, text=True,
                              env=settings, cwd=folder).stdout

    def await_text(text):
        for _ in range(1200):
            screen = tmux("capture-pane", "-p")
            if text in screen:
                return screen.split("\n")
            if "ended" in screen:
                break
            time.sleep(.05)
        sys.exit(f"never shown: {text}\n{screen}")

    def send(keys):  # all keys at once up to a pause
        commands = []
        for piece in keys:
            if piece == PAUSE:
                if commands:
                    tmux(*commands)
                commands = []
                time.sleep(.5)
                continue
            names = ["-l", "--", piece] if isinstance(piece, str) else [TMUX_KEYS.get(key, key) for key in piece]
            commands += [";"] * bool(commands) + ["send-keys", *names]
        if commands:
            tmux(*commands)

    faults = []
    tmux("new-session", "-d", "-x", "80", "-y", "25", f"{PROGRAM} {program}; echo ended; sleep 60")
    try:
        await_text("0.00")  # before the program has the terminal, the system itself handles Backspace
        for number, (keys, _, shown) in enumerate(clerk.orders, 1):
            send(keys)
            if clerk.random.random() < .6:
                fault = is_shown(await_text(f"Order {number} is stored"), shown)
                if fault:
                    faults.append(f"order {number} shows {fault}")
            send([clerk.any_key()])
        send([["F4"]])
        await_text("ended")
    finally:
        tmux("kill-server")
    return faults


def type_in_window(clerk, program, folder, settings):
    steps, seen = [], []
    copies = ["drag 0,2 79,9", "key Ctrl+c", "key Ctrl+Shift+v"]
    pause = "screen pause.png"
    for number, (keys, _, shown) in enumerate(clerk.orders, 1):
        looks = clerk.random.random() < .3
        if looks:
            seen.append((number, shown))
        for piece in [*keys, *["?", *copies] * looks, clerk.any_key()]:
            if piece == PAUSE:
                steps.append(pause)
            elif piece in copies:
                steps.append(piece)
            elif isinstance(piece, str):
                steps.append("type " + piece)
            else:
                steps += ["key " + key for key in piece]
    alone = [pause, *copies]
    steps = [step if step in alone or clerk.random.random() < .2 else "+ " + step for step in steps] + ["key F4"]
    (folder / "steps").write_text("\n".join(steps) + "\n")
    settings.update(VLTTERM="window", VLTUSER="steps", QT_QPA_PLATFORM="offscreen")
    subprocess.run([PROGRAM, program], cwd=folder, env=settings, stdout=subprocess.DEVNULL, check=False)
    lines = (folder / "seen").read_text().split("\n")
    faults = [(number, is_shown(["", "", *lines[8 * i:]], shown)) for i, (number, shown) in enumerate(seen)]
    return [f"order {number} shows {fault}" for number, fault in faults if fault]


def run(way, seed, orders, host=""):
    clerk = Clerk(seed, orders)
    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name)
        settings = dict(os.environ)
        program = str(HERE / "orders")
        if host:
            program = f"ssh://{host}/{program}"
        faults = (type_in_text if way == "text" else type_in_window)(clerk, program, folder, settings)
        stored = (folder / "stored").read_text().split("\n")[:-1]
        for number, ((keys, record, _), line) in enumerate(zip(clerk.orders, stored), 1):
            if line != record:
                faults.append(f"order {number} is {line!r} and not {record!r}, typed: {keys}")
                break
        if len(stored) != orders:
            faults.append(f"{len(stored)} orders")
    return faults


if __name__ == "__main__":
    if len(sys.argv) > 1:
        print("\n".join(run(sys.argv[1], int(sys.argv[2]), int(sys.argv[3]), *sys.argv[4:])) or "as typed")
    else:
        ways, chance = ("text", "window"), random.randrange(10 ** 6)
        count = 50 if os.environ.get("VLT_TEST_LONG") else 3
        with concurrent.futures.ThreadPoolExecutor() as both:
            for chosen, faults in zip(ways, both.map(lambda way: run(way, chance, count), ways)):
                print(chosen, *(["seed", chance, *faults] if faults else ["as typed"]))
