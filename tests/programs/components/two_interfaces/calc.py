"""A service whose objects have members with the same names on two interfaces, listed in either order."""
import dbus
import dbus.lowlevel
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib


def interface(name, type):
    return (f'<interface name="{name}"><property name="Volume" type="{type}" access="readwrite"/>'
            '<method name="Owner"><arg type="s" direction="out"/></method></interface>')


INTERFACES = [interface("org.example.Calc", "i"), interface("org.example.Other", "s")]
volumes = {"org.example.Calc": 7, "org.example.Other": "seven"}


def answer(connection, call):
    if not isinstance(call, dbus.lowlevel.MethodCallMessage) or call.get_interface().startswith("org.freedesktop.DBus.Peer"):
        return dbus.lowlevel.HANDLER_RESULT_NOT_YET_HANDLED
    reply = dbus.lowlevel.MethodReturnMessage(call)
    member, arguments = call.get_member(), call.get_args_list()
    if member == "Introspect":
        turned = call.get_path().endswith("Turned")
        reply.append(f"<node>{''.join(INTERFACES[::-1] if turned else INTERFACES)}</node>")
    elif member == "Get":
        reply.append(volumes[arguments[0]], signature="v")
    elif member == "Set":
        volumes[arguments[0]] = arguments[2]
    else:
        reply.append(call.get_interface())
    connection.send_message(reply)
    return dbus.lowlevel.HANDLER_RESULT_HANDLED


dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
bus = dbus.SessionBus()
bus.add_message_filter(answer)
name = dbus.service.BusName("org.example.Calc", bus)
GLib.MainLoop().run()
