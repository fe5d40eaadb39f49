"""Random programs whose methods, functions, triggers and events fail, drop objects and clear variables. All other
variables must be the same after such a statement as before it: a model predicts the output.

To examine a failed run: against_model.py SEED"""
import os
import random
import subprocess
import sys
import tempfile

CLASS = '''DEF CLASS "T" CREATE MAKES DELETE ENDS
PROPERTY V,Name$,Rec$
METHOD Add(N) ADDS
METHOD Take(X,Y$,Z{ALL}) TAKES
METHOD Fails(K) FAILS
METHOD Own$()=Rec$
METHOD Deep(N) DEEPS
METHOD Opened(F$,C) OPENS FOR EVENT "FileOpen"
END_DEF
'''
# They use the names of the main program for other things wherever possible.
ROUTINES = '''MAKES: ENTER N,Name$; A=99; R$="zzz"; V=N; IF N<0 THEN EXIT 41
IF N>1000 THEN X=1/0
EXIT
ENDS: A=77; S$="end"; %D=%D+1; X=1/0; EXIT
ADDS: ENTER N; A=5; V=V+N; RETURN V
TAKES: ENTER X,Y$,Z{ALL}; X=X+1; Y$=Y$+"!"; Z[1]=Z[1]+1; DIM R$:"K:C(2),L:C(2)"; R$="qqww"; A=3; RETURN X
FAILS: ENTER K; V=V+1; IF K=1 THEN EXIT 33
IF K=2 THEN A=1/0
IF K=3 THEN G=NEW("T",-5,"in"); RETURN 1
IF K=4 THEN G=NEW("T",5,"in"); DROP OBJECT G; EXIT 34
IF K=5 THEN CALL "dropper"; EXIT 35
IF K=6 THEN CALL "dropper"; RETURN 6
RETURN 0
DEEPS: ENTER N; LOCAL DIM R$:"K:C(3)"; R.K$=STR(N); IF N>0 THEN X=_OBJ; V=V+X'Deep(N-1)
RETURN LEN(R$)
OPENS: ENTER F$,C; A=55; V=V+1; G=NEW("T",1,"e"); DROP OBJECT G; S$="event"; X=1/0; RETURN
LOCALS: LOCAL A,S$; LOCAL DIM R$:"K:C(1),M:N(3)"; A=1; S$="l"; R$="z 12"; R.M=5; RETURN
DEF FNF(LOCAL N)
LOCAL DIM R$:"K:C(2),M:N(2)"; R$="ab 1"; R.M=N; IF N=9 THEN X9=1/0
IF N=0 THEN RETURN R.M
RETURN N+FNF(N-1)
END_DEF
'''
FILES = {
    "dropper": "DROP OBJECT %A",
    "takes": 'ENTER Q$,A,T$; Q.K$="ren"; A=A+2; DIM R$:"K:C(9)"; R.K$="other"',
    "fails": 'ENTER Q$,Z; Q.K$="fal"; Z=Z+2; EXIT 12',
    "trigger": 'PRE_WRITE: A=A+1; LOCAL DIM R$:"K:C(2)"; R$="tt"; N9=1/0',
}
START = 'SETERR FAILED; DIM R$:"K:C(3),M:N(4)"; DIM P[2]'


class Program:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.lines, self.printed = [START], []
        self.objects, self.gone = {}, 0  # values, names and records by variable; delete methods that ran
        self.empty()
        for name in "O1", "O2":
            value = self.random.randrange(1, 50)
            self.objects[name] = [value, f"n{value}", ""]
            self.lines.append(f'{name}=NEW("T",{value},"n{value}")')
        for _ in range(self.random.randrange(8, 40)):
            self.step()
            if self.random.random() < .3:
                self.show()
        self.show()

    def empty(self):
        self.a = self.b = self.element = self.m = 0
        self.s, self.k = "", "   "

    def record(self):
        return f"{self.k:3}{self.m:4}"

    def show(self):
        self.lines.append('PRINT R$,"|",A,B,"|",S$,"|",P[1],%D')
        self.printed.append(f"{self.record()}| {self.a} {self.b}|{self.s}| {self.element} {self.gone}")
        for name, (value, text, record) in self.objects.items():
            self.lines.append(f"PRINT {name}'V,{name}'Name$,{name}'Own$()")
            self.printed.append(f" {value}{text}{record}")

    def fails(self, statement, error, gone=0):
        self.lines.append(statement)
        self.printed.append(f"failed {error}")
        self.gone += gone

    def step(self):
        pick, number = self.random.randrange(21), self.random.randrange(9)
        add = self.lines.append
        if pick == 0:
            self.a = number
            add(f"A={number}")
        elif pick == 1:
            self.k = self.random.choice(["x", "yy", "zzz"])
            add(f'R.K$="{self.k}"')
        elif pick == 2:
            self.m = number
            add(f"R.M={number}")
        elif pick == 3:
            add("GOSUB LOCALS")
        elif pick == 4:
            self.fails('N=NEW("T",-1,"x")', 41, gone=1)
        elif pick == 5:
            self.fails(f'N=NEW("T",{self.random.choice(["2000", "1/0"])},"x")', 40, gone=1)
        elif pick == 6:
            self.b = number * (number + 1) // 2
            add(f"B=FNF({number})")
        elif pick == 7:
            self.fails(self.random.choice(["B=FNF(9)", 'EXECUTE "B=1/0"']), 40)
        elif pick == 8:
            self.k, self.a = "ren", self.a + 2
            add('CALL "takes",R$,A,S$')
        elif pick == 9:
            self.k, self.a = "fal", self.a + 2
            self.fails('CALL "fails",R$,A', 12)
        elif pick == 10:
            self.a += 1
            self.fails('OPEN (2)"*MEMORY*"; SET_CHANNEL (2)PROGRAM "trigger"; WRITE (2,KEY="a")"x"', 40)
            add("CLOSE (2)")
        elif pick == 11 and number < 3:
            self.empty()
            self.objects.clear()
            add("CLEAR; " + START)
        elif pick > 11 and self.objects:
            self.use(self.random.choice(list(self.objects)), pick, number)

    def use(self, name, pick, number):
        add, it = self.lines.append, self.objects[name]
        if pick == 12:
            self.b = it[0] = it[0] + number
            add(f"B={name}'Add({number})")
        elif pick == 13:
            self.a, self.s, self.element = self.a + 1, self.s + "!", self.element + 1
            self.b = self.a
            add(f"B={name}'Take(A,S$,P{{ALL}})")
        elif pick == 14:
            it[2] = self.record()
            add(f"{name}'Rec$=R$")
        elif pick == 15:
            # V is on the left of the call, and is read first: changes by the call are lost.
            it[0] += 3 if number % 4 else 0
            self.b = 3
            add(f"B={name}'Deep({number % 4})")
        elif pick == 16:
            add(f"DROP OBJECT {name}")
            self.lose(name)
        elif pick == 17:
            it[0], self.gone = it[0] + 1, self.gone + 1
            add(f'''DEF OBJECT SY,"*system"; ON EVENT FROM SY PROCESS {name}; ENABLE EVENT OPEN; OPEN (1)"main"''')
            add("CLOSE (1); DISABLE EVENT OPEN; DROP OBJECT SY")
        elif pick == 18:
            self.b, self.gone = it[0] + 1, self.gone + 1
            add(f"G=NEW({name}); G'V=G'V+1; B=G'V; DROP OBJECT G")
        else:
            it[0] += 1
            call = f"%A={name}; C={name}'Fails({number})"
            error, gone = {1: (33, 0), 2: (40, 0), 3: (41, 1), 4: (34, 1), 5: (35, 0)}.get(number, (0, 0))
            if error:
                self.fails(call, error, gone)
            else:
                add(call)
            if number in (5, 6):  # other code drops the object meanwhile
                self.lose(name)

    def lose(self, name):
        del self.objects[name]
        self.gone += 1

    def text(self):
        """Gives each statement a number, by which the program continues after a failed one."""
        numbered = "".join(f"L{i}: W={i}\n{line}\n" for i, line in enumerate(self.lines))
        cases = "".join(f"CASE {i}; GOTO L{i + 1}\n" for i in range(len(self.lines)))
        return (f'{CLASS}{numbered}L{len(self.lines)}: END\n'
                f'FAILED: PRINT "failed",ERR; SETERR FAILED\nSWITCH W\n{cases}END_SWITCH\n{ROUTINES}')


def check(seed):
    program = Program(seed)
    with tempfile.TemporaryDirectory() as folder:
        for name, text in {**FILES, "main": program.text()}.items():
            with open(os.path.join(folder, name), "w") as file:
                file.write(text + "\n")
        result = subprocess.run([os.environ["VLT_BUILD"] + "/vltwin", "main"], cwd=folder, capture_output=True,
                                text=True, stdin=subprocess.DEVNULL)
    printed = result.stdout.splitlines()
    if printed == program.printed and not result.returncode:
        return True
    wrong = next((pair for pair in zip(printed, program.printed) if pair[0] != pair[1]), "the end")
    print(f"seed {seed}: {wrong} {result.stderr[-500:]}")
    if len(sys.argv) > 1:
        print(program.text())
    return False


seeds = [int(seed) for seed in sys.argv[1:]] or range(1000 if os.environ.get("VLT_TEST_LONG") else 40)
if all([check(seed) for seed in seeds]):
    print("as the model says")
