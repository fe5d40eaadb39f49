"""Scripts that keep objects of the server, and how the server ends while a program runs."""
import os
import signal
import time

import dbus

bus = dbus.SessionBus()
script = bus.get_object("Varlenta.Script", "/Varlenta/Script")


def new_order():
    order = bus.get_object("Varlenta.Script", script.NewObject("Order", dbus.Array([1], signature="v")))
    return order, dbus.Interface(order, dbus.PROPERTIES_IFACE)


def refused(call, *arguments):
    try:
        return call(*arguments)
    except dbus.DBusException as error:
        return error.get_dbus_name().rpartition(".")[2]


print(refused(script.Init, ""), refused(script.Init, os.getcwd() + "/"), refused(script.Init, "/"))

# A number has the same value on both sides.
print(*[float(script.Evaluate(text)) for text in ("19.99", ".07", "-999.98", 'NUM("1124450762088651")')])

# The next object with the same number is a different one, even if a script still has the first.
order, members = new_order()
number = members.Get("", "CmdHandle")
script.Execute(f"DROP OBJECT {number}")
print(refused(members.Set, "", "STotal", "mine"), members.Get("", "CmdHandle"))
other, others = new_order()
print(others.Get("", "CmdHandle") == number, refused(members.Set, "", "STotal", "mine"), others.Get("", "STotal"),
      refused(other.NTwice, order))

for program in "WAIT 60", "RUN":
    script.Init("")
    script.Execute("10 GOTO 10")
    process = bus.get_object("org.freedesktop.DBus", "/").GetConnectionUnixProcessID("Varlenta.Script")
    script.Execute(program, ignore_reply=True)
    bus.flush()
    time.sleep(.2)
    os.kill(process, signal.SIGTERM)
    end = time.monotonic() + 20
    while bus.name_has_owner("Varlenta.Script") and time.monotonic() < end:
        time.sleep(.01)
    print("ended" if time.monotonic() < end else "runs on")
    script = bus.get_object("Varlenta.Script", "/Varlenta/Script")
