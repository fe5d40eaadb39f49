#!/usr/bin/python3
"""Sells from the stock of the counters by the service Varlenta.Script: web_order.py ARTICLE PIECES

Run it in the folder of the stock (see sell.bas), also while the counters sell. The rules for the stock in rules.bas hold
here, too. To register the service, run this once: tools/build.sh build vltcom; build/vltcom -RegServer
"""
import pathlib
import sys

import dbus

article, pieces = int(sys.argv[1]), int(sys.argv[2])


def quoted(path):
    return '"' + str(path).replace('"', '""') + '"'


# All callers share one interpreter and its current folder, so each file needs its absolute path.
stock, sales = (quoted(pathlib.Path.cwd() / name) for name in ("stock", "sales"))
rules = quoted(pathlib.Path(__file__).resolve().with_name("rules.bas"))
script = dbus.SessionBus().get_object("Varlenta.Script", "/Varlenta/Script")
script.Init("")
try:  # in one call, because those of other callers can run between two calls
    script.Execute(f'''BEGIN; OPEN (1){stock}; SET_CHANNEL (1)PROGRAM {rules};
        EXTRACT (1,IND={article},RETRY=60)NAME$,IN_STOCK,SOLD;
        WRITE (1)NAME$,IN_STOCK-{pieces},SOLD+{pieces};
        OPEN LOCK (2,RETRY=60){sales}; PRINT (2){article}:"000",{pieces}:" #0 ",NAME$; BEGIN'''.replace("\n", " "),
                   timeout=120)
except dbus.DBusException as error:
    script.Execute("BEGIN")
    sys.exit("Not sold: " + error.get_dbus_message())
