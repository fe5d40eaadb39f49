"""Runs the programs of the manual's page while the service is restarted repeatedly."""
import os
import pathlib
import re
import signal
import socket
import subprocess
import time

from wire import connect

page = (pathlib.Path(os.environ["VLT_ROOT"]) / "docs/network.md").read_text(encoding="utf-8")
section = page.split("\n## Remote procedure calls\n")[1].split("\n## ")[0]
interpreter = os.environ["VLT_BUILD"] + "/vltwin"
with socket.create_server(("127.0.0.1", 0)) as free:
    port = str(free.getsockname()[1])


def adapted(text, changes):
    for old, new in changes.items():
        assert old in text, old
        text = text.replace(old, new)
    return text


def start(command):
    return subprocess.Popen(command, start_new_session=True)


# The certificates of the head office, then those of a branch
make = "".join(re.findall(r"^    (openssl .*\n)", section, re.M))
branch = adapted(make, {"own.pem": "branch.pem", "hq.pem": "branch1.pem"})
join = re.search(r"^    cat (.*)$", section, re.M)[0].replace("branch2.pem", "")
subprocess.run(["sh", "-ec", make + branch + join], check=True, stderr=subprocess.DEVNULL)
address = re.search(r'^    ./run -A:"(.*)"', section, re.M)[1].replace("9000", port)

connecting, work = re.findall(r"^```basic.*?\n(.*?)^```$", section, re.M | re.S)
pathlib.Path("connect.bas").write_text(adapted(connecting, {
    "hq.example;9000": "localhost;" + port, "SECURE=own.pem": "SECURE=branch.pem", "PRINT MSG(ERR)": "TRIES=TRIES+1",
    "WAIT 5": "WAIT .05"}))
pathlib.Path("work.bas").write_text(adapted(work, {"500": "20000"}))
pathlib.Path("make.bas").write_text('KEYED "public/orders",[1:1:10],0,-60')
os.mkdir("public")
subprocess.run([interpreter, "make.bas"], check=True)

serve = [interpreter, "-A:" + address, "public"]
service, program, restarts = start(serve), start([interpreter, "work.bas"]), 0
try:
    connect(int(port)).close()
    while program.poll() is None and restarts < 5:
        time.sleep(.1 * (restarts + 1))
        os.killpg(service.pid, signal.SIGTERM)
        service.wait()
        service, restarts = start(serve), restarts + 1
    program.wait(60)
finally:
    for process in service, program:
        try:
            os.killpg(process.pid, signal.SIGKILL)
        except ProcessLookupError:
            pass
print("as expected" if restarts > 1 else "it was over too soon")
