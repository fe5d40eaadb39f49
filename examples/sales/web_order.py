#!/usr/bin/python3
"""Sells to the web shop from the stock that the counters have too: web_order.py ARTICLE PIECES

Run it in the folder of the stock (see sell.bas), while others sell there. What may be done to the stock stands
in rules.bas. Once before: tools/build.sh build vltcom; build/vltcom -RegServer
"""
import pathlib
import sys

import dbus

article, pieces = int(sys.argv[1]), int(sys.argv[2])


def quoted(path):
    return '"' + str(path).replace('"', '""') + '"'


# The interpreter serves other shops too, whose folders are others: each file has its whole path.
stock, sales = (quoted(pathlib.Path.cwd() / name) for name in ("stock", "sales"))
rules = quoted(pathlib.Path(__file__).resolve().with_name("rules.bas"))
script = dbus.SessionBus().get_object("Varlenta.Script", "/Varlenta/Script")
script.Init("")
try:  # in one call: other orders have the same interpreter
    script.Execute(f'''BEGIN; OPEN (1){stock}; SET_CHANNEL (1)PROGRAM {rules};
        EXTRACT (1,IND={article},RETRY=60)NAME$,IN_STOCK,SOLD;
        WRITE (1)NAME$,IN_STOCK-{pieces},SOLD+{pieces};
        OPEN LOCK (2,RETRY=60){sales}; PRINT (2){article}:"000",{pieces}:" #0 ",NAME$; BEGIN'''.replace("\n", " "),
                   timeout=120)
except dbus.DBusException as error:
    script.Execute("BEGIN")
    sys.exit("Not sold: " + error.get_dbus_message())
