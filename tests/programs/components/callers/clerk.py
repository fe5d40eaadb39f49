"""Sends the result of each order in one go. A program that receives it may ask who the clerk is."""
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib

dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)


class Clerk(dbus.service.Object):
    @dbus.service.signal("org.example.Clerk", signature="ds")
    def Said(self, order, what): pass

    @dbus.service.signal("org.example.Clerk", signature="v")
    def Changed(self, value): pass

    @dbus.service.method("org.example.Clerk", out_signature="s")
    def Name(self): return "Mary"

    @dbus.service.method("org.example.Clerk", out_signature="o")
    def Newest(self): return "/org/example/Clerk"

    @dbus.service.method("org.example.Clerk", in_signature="o", out_signature="s")
    def Pay(self, order): return order

    @dbus.service.method("org.example.Clerk", in_signature="a{sv}", out_signature="s")
    def Types(self, values): return " ".join("a" + str(value.signature) for value in values.values())

    @dbus.service.method("org.example.Clerk")
    def Change(self):
        for value in 7, "seven", 7.5:
            self.Changed(value)

    @dbus.service.method("org.example.Clerk", in_signature="d")
    def Order(self, order):
        for what in "ordered", "paid", "packed", "shipped":
            self.Said(order, what)


name = dbus.service.BusName("org.example.Clerk", dbus.SessionBus())
clerk = Clerk(dbus.SessionBus(), "/org/example/Clerk")
GLib.MainLoop().run()
