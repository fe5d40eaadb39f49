"""Offers an object to the automation server, and can't handle calls while it waits for the answer."""
import os

import dbus

script = dbus.SessionBus().get_object("Varlenta.Script", "/Varlenta/Script")
try:
    answer = script.AddNamedObject("Deaf", dbus.ObjectPath("/mine"))
except dbus.DBusException as error:
    answer = error.get_dbus_message()
with open("writing", "w") as file:
    print(answer, file=file)
os.rename("writing", "said")
