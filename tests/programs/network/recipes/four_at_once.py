"""Runs the programs of the manual's page with a fake curl and sendmail, whose results are known."""
import concurrent.futures
import email
import email.policy
import json
import os
import pathlib
import re
import shutil
import subprocess
import time

from wire import connect

RATES = {"USD": "1.0837", "GBP": "0.8312", "CHF": "0.9345", "SEK": "11.2051"}


def programs_below(heading, page="howto.md"):
    text = (pathlib.Path(os.environ["VLT_ROOT"]) / "docs" / page).read_text(encoding="utf-8")
    return re.findall(r"^```basic\n(.*?)^```$", text.split(f"\n## {heading}\n")[1].split("\n## ")[0], re.M | re.S)


def write_program(name, text):
    pathlib.Path(name).write_text(text, encoding="utf-8")


plain, attached = programs_below("Send an email")[:2]
write_program("ask.bas", programs_below("Call a web service and read JSON")[0])
write_program("mail.bas", plain)
write_program("pdf.bas", 'PDF$=ARG(2)+".pdf"\n' + re.sub(r'PRINT \(1\)"Content-Type.*?sendmail.*?\n', lambda _: attached, plain, flags=re.S))
curl = shutil.which("curl")
for name, text in (
        ("curl", """case "$*" in {cases} esac; sleep .0$(($$ % 9))
                    printf '{{"date":"2026-12-24","rates":[{{"bank":"Bank of %s","rate":%s}}]}}' $name $rate""".format(
                        cases=" ".join(f"*={name}) name={name} rate={rate};;" for name, rate in RATES.items()))),
        ("sendmail", "sleep .0$(($$ % 9)); cat >sent.$$.part; mv sent.$$.part sent.$$")):
    pathlib.Path(name).write_text(f"#!/bin/sh\n{text}\n")
    os.chmod(name, 0o755)
connect(int(os.environ["PORT"])).close()
environment = dict(os.environ, PATH=f"{os.getcwd()}:{os.environ['VLT_BUILD']}:{os.environ['PATH']}")
faults = []


def start(program, *arguments):
    """Another program with the same process ID was killed here before, and has left its mail file."""
    return subprocess.run(["sh", "-c", 'echo "To: old@x.example" >mail.$$; exec "$0" "$@"', "vltwin", program, "-ARG", *arguments],
                          env=environment, capture_output=True, text=True)


def run(program, *arguments):
    return start(program, *arguments).stdout.strip()


def clerk(which):
    currency, rate = list(RATES.items())[which]
    for i in range(50 if os.environ["VLT_TEST_LONG"] else 12):
        printed = run("ask.bas", currency)
        if printed != f"2026-12-24 Bank of {currency} {rate}":
            faults.append(f"{currency}: {printed}")
        number = f"{which}{i:02}"
        pathlib.Path(number + ".pdf").write_text(number)
        if (printed := run(("mail.bas", "pdf.bas")[i % 2], f"a{number}@x.example", number)) != "Sent":
            faults.append(f"mail {number}: {printed}")
        order = json.dumps({"article": f"A{number}", "number": int("1" + number)})
        answer = subprocess.run([curl, "-s", "--json", order, f"http://localhost:{os.environ['PORT']}/orders"],
                                capture_output=True, text=True).stdout
        if '"order"' not in answer:
            faults.append(answer)


with concurrent.futures.ThreadPoolExecutor() as pool:
    list(pool.map(clerk, range(4)))
sent = [email.message_from_bytes(path.read_bytes(), policy=email.policy.default)
        for path in pathlib.Path().glob("sent.*")]
for mail in sent:
    number = mail["to"].removeprefix("a").removesuffix("@x.example")
    parts = [part.get_content() for part in mail.walk() if not part.is_multipart()]
    if (mail["subject"] != f"Invoice {number} for Müller Ltd" or not parts[0].strip().endswith(f"invoice {number}")
            or parts[1:] and parts[1:] != [number.encode()]):
        faults.append(f"{mail['to']}: {mail['subject']}, {parts}")
if len(sent) != len({mail["to"] for mail in sent}) or len(sent) != len(list(pathlib.Path().glob("*.pdf"))):
    faults.append(f"{len(sent)} mails")
write_program("orders.bas", 'SELECT N$,A$,N FROM "web_orders"; PRINT A$,N; NEXT RECORD\n')
orders = run("orders.bas").splitlines()
faults += [line for line in orders if line.replace("A", "1", 1).split()[0] != line.split()[-1]]
if len(orders) != len(sent):
    faults.append(f"{len(orders)} orders")

# Several processes make a backup at the same time: one succeeds, and the others report that they have none.
write_program("backup.bas", programs_below("Backup", "administration.md")[0])
write_program("files.bas", """SET_PARAM 'KF'=1; KEYED "stock",6,0,-100; KEYED "orders",8,0,-200; KEYED "gate",4,0,-20
OPEN (1)"gate"; WRITE (1,KEY="GATE")0; OPEN (2)"orders"; FOR I=1 TO 5000; WRITE (2,KEY=STR(I:"00000000"))"M8"; NEXT
""")
run("files.bas")
for _ in range(3):
    shutil.rmtree("backup", ignore_errors=True)
    with concurrent.futures.ThreadPoolExecutor() as pool:
        made = [backup.returncode for backup in pool.map(start, ["backup.bas"] * 4)].count(0)
    copies = list(pathlib.Path("backup").glob("2*/*"))
    if made != 1 or len(copies) != 2 or subprocess.run(["vltcheck", *copies], env=environment, capture_output=True).returncode:
        faults.append(f"{made} backups with {copies}")
print("\n".join(faults) or "every rate, mail, order and backup is the right one")
