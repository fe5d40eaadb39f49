"""D-Bus service with an empty method, which BASIC and Python call."""
import dbus
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib


class Empty(dbus.service.Object):
    @dbus.service.method("org.example.Empty")
    def Nothing(self):
        pass


bus = dbus.SessionBus(mainloop=dbus.mainloop.glib.DBusGMainLoop())
name = dbus.service.BusName("org.example.Empty", bus)
empty = Empty(bus, "/org/example/Empty")
GLib.MainLoop().run()
