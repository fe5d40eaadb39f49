"""Answers the fields of random forms, here and over ssh://, and compares the screen with a model after each answer. To
examine a failed run: clerk.py SEED"""
import os
import pathlib
import random
import subprocess
import sys
import tempfile
import time

PROGRAM = os.environ["VLT_BUILD"] + "/vltwin"
PLACE = 20  # the column of all fields
WORDS = ["Miller", "Jones & Sons", "Hull", "12 Mill Lane", "X", "Ödön"]


def masked(number, mask):
    return f"{number:,.2f}".rjust(len(mask))


class Field:
    """One line of the form: its statements, the typed keys, and the text before and after."""

    def __init__(self, chosen, line):
        self.before, self.after = [" "] * 80, None
        is_number, edits = chosen.random() < .5, chosen.random() < .25
        value = round(chosen.uniform(1, 9999), chosen.choice([0, 1, 2])) if is_number else chosen.choice(WORDS)
        name, mask = ("N", chosen.choice(["#,##0.00", "###,##0.00"])) if is_number else ("A$", None)
        plain = f"{value:.2f}".rstrip("0").rstrip(".") if is_number else value
        self.program = [f"{name}={plain}" if is_number else f'{name}="{value}"']

        # (its start, the PRINT items, the text on screen, how much of that disappears after typing and after Enter)
        suffix = chosen.choice([" EUR", " pieces", " (net)"])
        shown = masked(value, mask) if is_number else value
        other = chosen.choice(["Baker Ltd", masked(1234.5, "#,##0.00"), "  4,711.00", "25/12/2026"])
        kinds = [(PLACE, name, (" " if is_number else "") + plain, 99, 99),
                 (PLACE, f'"{other}"', other, 99, 0),
                 (PLACE, '"__________"', "__________", 0, 0),
                 (PLACE, '""', "", 0, 0)]
        if is_number:
            text = f'STR(N:"{mask}")'
            kinds += [(PLACE, f'N:"{mask}"', shown, 99, 99),
                      (PLACE, f'{text}+"{suffix}"', shown + suffix, len(shown), len(shown)),
                      (PLACE - 7, f'"Price: "+{text}+"{suffix}"', "Price: " + shown + suffix, len(shown), len(shown))]
        column, printed, text, typed_over, emptied = chosen.choice(kinds)
        room = max(column + len(text) - PLACE, 12)
        neighbour = PLACE + room + chosen.randint(0, 2)
        statements = [f"PRINT @({column},{line}),{printed},", f'PRINT @({neighbour},{line}),"Town: Bath",']
        self.write(column, text)
        self.write(neighbour, "Town: Bath")
        chosen.shuffle(statements)
        self.program += statements

        limit = chosen.choice(["", "0,12,"]) if not is_number else ""
        accepted = ":(1 TO 99)" if is_number and not edits and chosen.random() < .4 else ""
        clause = f"({limit or '0,'}ERR=L{line})"
        self.program.append(f"L{line}: INPUT {'EDIT ' * edits}{clause}@({PLACE},{line}),{name}{accepted}")

        answer = str(chosen.randint(1, 99)) if is_number else chosen.choice(["Al", "Bo & Co", "7"])
        self.keys = [answer] if accepted or chosen.random() < .7 else [""]
        if accepted and chosen.random() < .6:
            self.keys.insert(0, chosen.choice(["1234", "123456789", "0"]))
        self.after = [*self.before]
        goes = min(typed_over if self.keys[0] or edits else emptied, column + len(text) - PLACE)
        goes = max(goes, len(plain) * edits, *map(len, self.keys))  # a guide also disappears under a longer answer
        self.write(PLACE, " " * goes, self.after)
        stays = plain if edits else ""
        if edits and self.keys[0] and not is_number:
            answer = plain + answer  # the user types after the suggestion
            if limit:
                answer = answer[:max(12, len(plain))]
        self.write(PLACE, answer if self.keys[-1] else stays, self.after)

    def write(self, column, text, line=None):
        line = self.before if line is None else line
        line[column:column + len(text)] = text


class Terminal:
    def __init__(self, program, host):
        self.socket = pathlib.Path(program).stem  # a server that is ending would still accept the next session
        self.tmux("new-session", "-d", "-x", "80", "-y", "25",
                  f"LC_ALL=C.UTF-8 {PROGRAM} {host}{program}; echo ended; sleep 60")

    def tmux(self, *words):
        return subprocess.run(["tmux", "-L", self.socket, "-f", "/dev/null", *words], capture_output=True,
                              text=True).stdout

    def shows(self, lines):
        for _ in range(200):
            seen = [line.rstrip() for line in self.tmux("capture-pane", "-p").split("\n")]
            if seen[:len(lines)] == lines:
                return ""
            time.sleep(.03)
        return "\n".join(f"{got!r} and not {want!r}" for got, want in zip(seen, lines) if got != want)


def play(seed, host):
    chosen = random.Random(seed)
    fields = [Field(chosen, line) for line in range(20)]
    text = "PRINT 'CS',\n" + "".join(
        "\n".join(field.program) + "\nACCEPT K$\n" for field in fields)
    with tempfile.NamedTemporaryFile("w", suffix=".bas") as program:
        program.write(text)
        program.flush()
        terminal = Terminal(program.name, host)
        try:
            lines = []
            for field in fields:
                fault = terminal.shows([*lines, "".join(field.before).rstrip()]) if "EDIT" not in field.program[-1] else ""
                for key in field.keys:
                    terminal.tmux("send-keys", "-l", key)
                    terminal.tmux("send-keys", "Enter")
                lines.append("".join(field.after).rstrip())
                fault = fault or terminal.shows(lines)
                if fault:
                    return [f"seed {seed} {host}", *field.program, f"typed {field.keys}", fault]
                terminal.tmux("send-keys", "x")
        finally:
            terminal.tmux("kill-server")
    return []


if __name__ == "__main__":
    os.environ["VLTSSH"] = os.environ["VLT_ROOT"] + "/tests/without_ssh"
    first = int(sys.argv[1]) if len(sys.argv) > 1 else random.randrange(10 ** 6)
    count = 1 if len(sys.argv) > 1 else 50 if os.environ.get("VLT_TEST_LONG") else 2
    faults = [line for at in range(count) for line in play(first + at, ["", "ssh://guest@here/"][at % 2])]
    print("\n".join(faults) or "as the model says")
