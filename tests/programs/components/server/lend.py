"""Lends an object to the automation server. It makes non-blocking calls, so that it can answer while it waits."""
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib

dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
loop = GLib.MainLoop()


class Web(dbus.service.Object):
    @dbus.service.method("org.example.Web", in_signature="d", out_signature="d")
    def Gross(self, net):
        return net * 1.19


def end(answer):
    print(answer)
    loop.quit()


web = Web(dbus.SessionBus(), "/web")
script = dbus.SessionBus().get_object("Varlenta.Script", "/Varlenta/Script")
script.AddNamedObject("Web", "/web", error_handler=end, reply_handler=lambda _: script.Evaluate(
    "%WEB'Gross(100)", reply_handler=end, error_handler=end))
loop.run()
