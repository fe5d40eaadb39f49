"""Random SELECT loops and their correct results: "model.py COUNT SEED" writes the steps of COUNT cases to "steps", and to
"right0" and "right1" a line for each with the records that its loops get. In "right0" TRANSACTION RESTORE undoes nothing,
as with files that don't support transactions."""
import itertools
import random
import sys

IDS = [letter + digit for letter in "AB" for digit in "1234"]


class Loop:
    """A loop by a key, on a channel. `at` is the position after which it continues."""
    def __init__(self, key, channel):
        self.key, self.channel, self.at, self.place, self.record, self.got, self.done = key, channel, "", "", "", "", set()


class Case:
    def __init__(self, steps, rolls_back):
        self.steps, self.rolls_back = list(steps), rolls_back
        self.records, self.loops, self.log, self.undo = {}, [], [], None
        while self.steps[0][0] == "+":
            step = self.steps.pop(0)
            self.records[step[2:4]] = step[4:]
        self.loop()
        self.log += ["="] + [name + self.records[name] for name in sorted(self.records)]

    def place(self, key, name):
        return (self.records[name] if key else "") + name

    def loop(self):
        step = self.steps.pop(0)
        loop = Loop(int(step[2]), int(step[1]))
        self.loops.append(loop)
        while True:
            ahead = [(self.place(loop.key, name), name) for name in self.records if name not in loop.done]
            loop.at, loop.record = min((one for one in ahead if one[0] > loop.at), default=("", ""))
            loop.place, loop.got = loop.at, loop.record
            if not loop.record:
                break
            self.log.append(loop.record + self.records[loop.record])
            while self.steps and self.steps[0][0] != ".":
                if self.do(loop):
                    while self.steps and self.steps[0][0] != ".":
                        del self.steps[0]
            del self.steps[:1]
        self.log.append(")")
        self.loops.pop()

    def do(self, loop):
        """Returns True if the loop has locked a record: the body ends, and the loop continues."""
        step = self.steps[0]
        if step[0] == "L":
            return self.loop()
        del self.steps[0]
        action, channel, name, price = step[0], int(step[1]), step[2:4], step[4:]
        if name == "**":
            name = loop.got
        is_there = name in self.records
        if action in "EG" or action == "F" and is_there:
            self.read(channel, 0, name)
        if action == "J":
            self.read(channel, 1, name, price)
        if action == "E" and is_there and channel == loop.channel and int(price) % 3 == 0:
            if name != loop.got:  # the loop continues with this record
                loop.at = loop.place[:-1] + chr(ord(loop.place[-1]) - 1) + "~"
            return True
        if action == "W" or action == "E" and is_there:
            self.write(channel, name, price)
        if action == "B" and is_there:
            self.write(channel, name, self.records[name])
        if action == "R":
            self.records.pop(name, None)
        if action == "T":
            self.undo = dict(self.records), {one: set(one.done) for one in self.loops}
        if action in "SU" and self.undo:
            if action == "U" and self.rolls_back:
                self.records = self.undo[0]
                for one in self.loops:
                    one.done = self.undo[1].get(one, set())
            self.undo = None

    def read(self, channel, key, name, price=None):
        """Moves the innermost loop on the channel, but not to the record that it has got. Without such a record it
        continues after the position for one, if the key is its own."""
        loop = next((loop for loop in reversed(self.loops) if loop.channel == channel), None)
        if not loop or name == loop.record and price in (None, self.records.get(name)):
            return
        if name in self.records and price in (None, self.records[name]):
            loop.record = name
            loop.at = loop.place = self.place(loop.key, name)
        elif key == loop.key:
            loop.at, loop.record = (price or "") + name, ""

    def write(self, channel, name, price):
        is_new = name not in self.records
        self.records[name] = price
        for loop in self.loops:
            is_moved = name == (loop.record or loop.got) and self.place(loop.key, name) != loop.place or (
                name == loop.got != loop.record)
            if is_moved or is_new and loop.channel == channel:
                loop.done.add(name)
            elif is_new:
                loop.done.discard(name)


def make(draw):
    """A name "**" is the record that the loop has got. All prices differ, because files and tables have a different
    order of records with the same price."""
    count = itertools.count(10)

    def price():
        return f"{draw.randrange(10, 40)}{next(count)}"

    steps = [f"+1{name}{price()}" for name in draw.sample(IDS, draw.randrange(2, 8))]
    steps.append(f"L1{draw.randrange(2)}")
    in_transaction, depth = False, 1
    for _ in range(draw.randrange(1, 12)):
        for _ in range(draw.choice([0, 1, 1, 1, 2, 3])):
            action = draw.choice("WWWWWBBRRGFEEJKTLL")
            name = draw.choice(["**", "**", draw.choice(IDS)])
            if action == "T":
                action = draw.choice("SU") if in_transaction else "T"
                in_transaction = not in_transaction
            if action == "L":
                steps.append(f"L{draw.choice('112')}{draw.randrange(2)}")
            elif action != "E" or not in_transaction:
                steps.append(f"{action}{draw.choice('1112')}{name}{price()}")
        steps.append(".")
    return steps


def main(count, seed):
    with open("steps", "w") as steps, open("right0", "w") as right0, open("right1", "w") as right1:
        for number in range(count):
            case = make(random.Random(seed + number))
            print(*case, "#", sep="\n", file=steps)
            print(*Case(case, False).log, file=right0)
            print(*Case(case, True).log, file=right1)


main(*map(int, sys.argv[1:]))
