"""Random programs that use a file, each on a local one and on a partner's: both must print the same lines. To run some of
them again, give their numbers as arguments; they are saved here as own1 and theirs1."""
import os
import random
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor

KEYS = ["[1:1:3]", "[1:1:2]+[2:1:1]", "[1:1:3],[2:1:2]+[3:1:1]", "[1:1:3],[2:1:2:\"D\"],[3:1:2]",
        "[1:1:2]+[3:1:1:\"D\"],[\"NAME\":2:1:3]", "[1:1:3:\"D\"],[2:1:3:\"C\"],[3:1:2:\"U\"]", "3",
        "3,[1:1:2],[2:1:3:\"N\"]"]
SHAPES = [",0,-60", ",0,60", ",0,-60,SEP=\";\"", ",0,-60,OPT=\"0\"", ",0,-60,OPT=\"1\"", ",20,60,OPT=\"0\",SEP=\"|\""]


class Maker:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.one = self.random.choice
        self.keys = self.one(KEYS)
        self.hasOwn = self.keys[0] != "["  # the key isn't part of the record
        self.lines, self.count = [], 0

    def text(self):
        return '"' + "".join(self.one("ABab") for _ in range(self.one([0, 1, 2, 2, 2, 3, 3]))) + '"'

    def key(self):
        return self.text() + (":" + self.text() if self.one(range(5)) == 0 else "")

    def kno(self):
        return self.one(["", "", "", ",KNO=0", ",KNO=1", ",KNO=1", ",KNO=2", ",KNO=\"NAME\""])

    def place(self):
        return self.one(["", "", f",KEY={self.key()}", f",KEY={self.key()}", f",RNO={self.one(range(1, 9))}",
                         ",IND=I"]) + self.kno()

    def fields(self):
        return f"{self.text()},{self.text()},{self.one(range(12))}"

    def patience(self):
        return self.one(["", "", "", ",RETRY=0", ",TIM=0"])

    def do(self, statement, shown="\"done\""):
        """Returns the statement with a report of its result, or of its error number."""
        n = self.count = self.count + 1
        options = self.one(["", "", f",DOM=D{n}", f",END=F{n}"]) + f",ERR=E{n}"
        self.lines += [f"L{n}: {statement.replace('@', options)}; PRINT {n},\" \",{shown}; GOTO N{n}",
                       f"D{n}: PRINT {n},\" DOM\"; GOTO N{n}", f"F{n}: PRINT {n},\" END\"; GOTO N{n}",
                       f"E{n}: PRINT {n},\" error\",ERR", f"N{n}:"]

    def read(self):
        word = self.one(["READ", "READ", "READ", "FIND", "EXTRACT"])
        position = self.one(["", "", "", f",POSITION={self.one([-2, -1, 0, 2, 3])}"])
        list = self.one(["A$,B$,N", "A$,B$,N", "A$", "*,B$"])
        self.do(f"{word} (1{self.place()}{position}{self.patience()}@){list}", "A$,\"|\",B$,\"|\",N")

    def again(self):
        """The statement fails after its read, and gets the same record in the retry."""
        self.lines.append("Z=9")
        self.do(f"READ (1{self.place()}@)A$,Z[Z],N", "A$,Z[0],N")
        n = self.count
        self.lines[-2] = f"E{n}: IF Z=9 THEN Z=0; RETRY ELSE PRINT {n},\" error\",ERR"

    def function(self):
        """The statement fails after several reads, and gets the same records in the retry."""
        n = self.count + 1
        read, key = "READ (1,ERR=*NEXT)X$; Y$=Y$+X$", "+KEC(1,ERR=*NEXT)"
        steps = [self.one([read, read, read + key, "Y$=Y$+KEY(1,ERR=*NEXT)"]) for _ in range(self.one([1, 2, 3]))]
        self.lines += [f"DEF FNR{n}$", "LOCAL X$,Y$", *steps, "RETURN Y$", "END_DEF", "Z=9"]
        self.do(f"A$=FNR{n}$+STR(Z[Z],ERR=E{n})", "HEX(A$)")
        self.lines[-2] = f"E{n}: IF Z=9 THEN Z=0; RETRY ELSE PRINT {n},\" error\",ERR"

    def whole(self):
        self.do(f"READ RECORD (1{self.place()}@)A$", "HEX(A$)")

    def write(self):
        key = f",KEY={self.text()}" if self.hasOwn else self.one([""] * 15 + [",IND=I"])
        self.do(f"WRITE {self.one(['', '', '', 'LOCK '])}(1{key}{self.patience()}@){self.fields()}")

    def own(self):
        """Uses the file's own field list, with the names A$, B$ and N."""
        key = f",KEY={self.text()}" if self.hasOwn else ""
        self.do(f"A$={self.text()}; B$={self.text()}; N={self.one(range(12))}; "
                f"{self.one(['INSERT', 'UPDATE', 'WRITE DATA'])} (1{key}@)")

    def remove(self):
        self.do(f"REMOVE (1{self.one([''] + [',KEY=' + self.key()] * 3)}{self.patience()}@)")

    def ask(self):
        name = self.one(["KEY", "KEP", "KEC", "KEF", "KEL", "KEN"])
        self.do(f"A$={name}(1{self.kno()}@)", "HEX(A$)")

    def number(self):
        name = self.one(["IND", "RNO"])
        self.do(f"I={name}(1{self.one(['', ',KEY=' + self.key()])}{self.kno()}@)", '""' if name == "IND" else "I")

    def select(self):
        begin = self.one(["", f" BEGIN {self.key()}", " BEGIN \"\"", " BEGIN \"\""])
        end = self.one(["", f" END {self.key()}", f" END {self.key()}"])
        what = self.one(["A$,B$,N", "A$,B$,N", "# A$", "RECORD A$", "*"])
        inside = self.one([""] * 6 + [" REMOVE (1,ERR=*NEXT); "])
        where = self.one(["", "", " WHERE N>4"])
        self.do(f"X$=\"\"; SELECT {what} FROM 1{self.kno()}{begin}{end},ERR=E{self.count + 1}{where}; "
                f"X$=X$+A$+\"|\"+B$+STR(N)+\" \";{inside}NEXT RECORD", "X$,ERR")

    def fixed(self):
        """A text file, read as records of a fixed length."""
        size = self.one(["", "", ",SIZ=3"])
        self.do(f"CLOSE (3); OPEN INPUT (3,RECORD_SIZE={self.one([1, 4, 7])})WHERE$+\"text\"; "
                f"READ (3,IND={self.one(range(5))}{self.one(['', ',POSITION=2'])}@)A$; "
                f"READ RECORD (3{size}@)B$; I=IND(3)",
                "A$,\"|\",B$,I")

    def hold(self):
        """Another user locks a record for a while."""
        self.lines.append(f"EXTRACT (9,KEY={self.text()},ERR=*NEXT)H$")

    def release(self):
        self.lines.append("READ (9,KEY=\"\",ERR=*NEXT)H$")

    def switch(self):
        self.lines.append(self.one(["LOCK OFF", "LOCK ON", "SET_PARAM 'NK'", "SET_PARAM -'NK'"]))

    def make(self):
        self.lines = [f"KEYED \"public/\"+F$,{self.keys}{self.one(SHAPES)}",
                      "PROCESS SERVER \"HQ\" OPEN \"[tcp]127.0.0.1;\"+ENV(\"PORT\")",
                      "PROCESS SERVER \"SHE\" OPEN \"[tcp]127.0.0.1;\"+ENV(\"PORT\")",
                      "SET_PARAM 'WT'=0; OPEN (1)WHERE$+F$; OPEN (9)\"[rpc:SHE]\"+F$",
                      "DIM Z[2]; SET_CHANNEL (1)IOL=LIST; SETERR *PROCEED"]
        if self.one(range(5)) == 0:
            self.lines.insert(0, "SET_PARAM 'FS'=59")
        if self.one(range(5)) == 0:
            self.lines.append("SET_CHANNEL (1)SEP=\"!\"")
        for _ in range(self.one([3, 10, 20])):
            self.write()
        steps = [self.read] * 8 + [self.select, self.own] * 3 + [self.write, self.ask] * 2 + [
            self.whole, self.again, self.function, self.remove, self.number, self.fixed, self.hold, self.release, self.switch]
        for _ in range(self.one([5, 20, 40])):
            self.one(steps)()
        return "\n".join(self.lines + ["END", "LIST: IOLIST A$,B$,N", ""])


def compare(seed):
    text, printed = Maker(seed).make(), []
    for place in "public/", "[rpc:HQ]":
        name = f"{'own' if place == 'public/' else 'theirs'}{seed}"
        with open(name, "w") as file:
            file.write(f'F$="{name}"; WHERE$="{place}"\n' + text)
        run = subprocess.run([os.environ["VLT_BUILD"] + "/vltwin", name], stdin=subprocess.DEVNULL, capture_output=True,
                             timeout=60)
        printed.append((run.stdout + run.stderr).decode("latin-1").replace(name, "").splitlines())
    if printed[0] == printed[1]:
        return True
    first = next((i for i, (own, theirs) in enumerate(zip(*printed)) if own != theirs), min(map(len, printed)))
    print(f"program {seed} (theirs{seed}):", *(lines[first:first + 1] for lines in printed))
    return False


seeds = [int(seed) for seed in sys.argv[1:]] or range(1000 if os.environ.get("VLT_TEST_LONG") else 40)
with ThreadPoolExecutor(3) as pool:
    same = sum(pool.map(compare, seeds))
print(f"{same} of {len(seeds)} did the same")
