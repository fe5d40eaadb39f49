"""Fails when a room calls one below it: check_rooms.py FOLDER ROOM=USED,USED ...

Such a call compiles, and links into a program that has all rooms. Here each room's names, as nm lists them in FOLDER,
are looked through for those that only rooms define which it does not use.
"""
import collections
import pathlib
import re
import subprocess
import sys

folder = pathlib.Path(sys.argv[1])
uses = {room: used.split(",") for room, used in (argument.split("=") for argument in sys.argv[2:])}
wanted = {room: {} for room in uses}  # names, each with a file that needs it
owners = collections.defaultdict(dict)  # of a name: rooms, each with the file that has it
for room in uses:
    for line in (folder / room).read_text().splitlines():
        place, kind, name = line.rsplit(maxsplit=2)
        (wanted[room] if kind in "Uvw" else owners[name]).setdefault(name if kind in "Uvw" else room, place)


def reach(room):
    """It, what it uses, and what that uses."""
    return {room}.union(*(reach(used) for used in uses[room] if used in uses))


faults = []
for room in uses:
    allowed = reach(room)
    for name, file in wanted[room].items():
        rooms = owners.get(name)
        if rooms and allowed.isdisjoint(rooms):
            other, place = next(iter(rooms.items()))
            faults.append(f"{room} must not use {other}: {file} needs {name} of {place}")
if faults:
    text = re.sub(r"\S*?([^/]*\.cc)\.o:[0-9a-f]*", r"\1", "\n".join(faults))
    print(subprocess.run(["c++filt"], input=text, capture_output=True, text=True).stdout)
    sys.exit(1)
(folder / "checked").touch()
