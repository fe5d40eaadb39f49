"""Fails when a module calls one below it: check_modules.py FOLDER MODULE=USED,USED ...

Such a call compiles, and links into a program that has all modules. Here each module's names, as nm lists them in FOLDER,
are looked through for those that only modules define which it does not use.
"""
import collections
import pathlib
import re
import subprocess
import sys

folder = pathlib.Path(sys.argv[1])
uses = {module: used.split(",") for module, used in (argument.split("=") for argument in sys.argv[2:])}
wanted = {module: {} for module in uses}  # names, each with a file that needs it
owners = collections.defaultdict(dict)  # of a name: modules, each with the file that has it
for module in uses:
    for line in (folder / module).read_text().splitlines():
        place, kind, name = line.rsplit(maxsplit=2)
        (wanted[module] if kind in "Uvw" else owners[name]).setdefault(name if kind in "Uvw" else module, place)


def reach(module):
    """It, what it uses, and what that uses."""
    return {module}.union(*(reach(used) for used in uses[module] if used in uses))


faults = []
for module in uses:
    allowed = reach(module)
    for name, file in wanted[module].items():
        modules = owners.get(name)
        if modules and allowed.isdisjoint(modules):
            other, place = next(iter(modules.items()))
            faults.append(f"{module} must not use {other}: {file} needs {name} of {place}")
if faults:
    text = re.sub(r"\S*?([^/]*\.cc)\.o:[0-9a-f]*", r"\1", "\n".join(faults))
    print(subprocess.run(["c++filt"], input=text, capture_output=True, text=True).stdout)
    sys.exit(1)
(folder / "checked").touch()
