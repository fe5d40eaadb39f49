"""Fails when a module calls one below it: check_modules.py FOLDER MODULE=USED,USED ...

Such a call compiles, and links in a program that contains all modules. FOLDER contains the symbols of each module, as
nm lists them. The check finds undefined symbols that are only defined in modules that the module must not use.
"""
import collections
import pathlib
import re
import subprocess
import sys

folder = pathlib.Path(sys.argv[1])
uses = {module: used.split(",") for module, used in (argument.split("=") for argument in sys.argv[2:])}
wanted = {module: {} for module in uses}  # for each module: undefined symbols, and a file that needs each of them
owners = collections.defaultdict(dict)  # for each symbol: the modules that define it, and the file
for module in uses:
    for line in (folder / module).read_text().splitlines():
        place, kind, name = line.rsplit(maxsplit=2)
        (wanted[module] if kind in "Uvw" else owners[name]).setdefault(name if kind in "Uvw" else module, place)


def reach(module):
    """Returns the module and all modules that it uses directly or indirectly."""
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
