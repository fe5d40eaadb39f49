#!/usr/bin/python3
"""Creates and opens spreadsheets as the D-Bus service org.example.Spreadsheet, which report.bas starts.

Programs in any language can use it. It needs python3-dbus, python3-gi and python3-openpyxl.
"""
import dbus
import dbus.mainloop.glib
import dbus.service
import openpyxl
from gi.repository import GLib

BOOKS, BOOK = "org.example.Spreadsheet", "org.example.Spreadsheet.Book"


class Book(dbus.service.Object):
    def __init__(self, number, book):
        super().__init__(bus, f"/org/example/Spreadsheet/{number}")
        self.book, self.sheet = book, book.active

    @dbus.service.method(BOOK, in_signature="av")
    def Append(self, row):
        self.sheet.append(row)

    @dbus.service.method(BOOK, in_signature="s", out_signature="v")
    def Cell(self, place):
        return self.sheet[place].value or ""

    @dbus.service.method(BOOK, in_signature="sd")
    def Width(self, column, characters):
        self.sheet.column_dimensions[column].width = characters

    @dbus.service.method(BOOK, in_signature="s")
    def Save(self, path):
        self.book.save(path)
        self.Saved(path)

    @dbus.service.signal(BOOK, signature="s")
    def Saved(self, path):
        pass


class Books(dbus.service.Object):
    books = []

    def add(self, book):
        self.books.append(Book(len(self.books) + 1, book))
        return self.books[-1]

    @dbus.service.method(BOOKS, out_signature="o")
    def New(self):
        return self.add(openpyxl.Workbook())

    @dbus.service.method(BOOKS, in_signature="s", out_signature="o")
    def Open(self, path):
        return self.add(openpyxl.load_workbook(str(path)))


bus = dbus.SessionBus(mainloop=dbus.mainloop.glib.DBusGMainLoop())
name = dbus.service.BusName(BOOKS, bus)
books = Books(bus, "/org/example/Spreadsheet")
GLib.MainLoop().run()
