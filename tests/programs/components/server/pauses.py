"""A server that the bus has started keeps its variables while it has callers, and ends after the last one."""
import subprocess
import sys
import time

import dbus

CALLER = """
import dbus, sys, time
bus = dbus.SessionBus()
script = bus.get_object("Varlenta.Script", "/Varlenta/Script", introspect=False)
"""


def caller(code):
    return subprocess.Popen([sys.executable, "-c", CALLER + code], stdout=subprocess.PIPE, text=True)


def wait_for_end(most):
    bus = dbus.SessionBus()  # asks only the bus, and isn't a caller
    begin = time.monotonic()
    while bus.name_has_owner("Varlenta.Script") and time.monotonic() < begin + most:
        time.sleep(.05)
    return time.monotonic() - begin


print(caller("script.Init(''); script.Execute('A=5'); time.sleep(6); print(script.Evaluate('A'))").communicate()[0].strip())

# A caller is killed before its object is created, because another one uses the interpreter.
first = caller("""
script.Init("")
for line in '10 DEF CLASS "Thing"', "20 END_DEF", "RUN":
    script.Execute(line)
print("ready", flush=True)
script.Execute("WAIT 1.5")
""")
first.stdout.readline()
second = caller("""
print("asks", flush=True)
script.NewObject("Thing", dbus.Array([], signature="v"))
""")
second.stdout.readline()
time.sleep(.5)
second.kill()
first.wait()
print("ended in time" if 4 < wait_for_end(20) < 9 else "ended too early or late")
