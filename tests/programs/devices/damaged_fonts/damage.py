"""Creates a font without letters, one with more widths than letters, and one without a unit."""
import glob
import os
import struct

source = open(glob.glob("/usr/share/fonts/**/LiberationSans-Regular.ttf", recursive=True)[0], "rb").read()
tables = {source[at:at + 4]: struct.unpack(">I", source[at + 8:at + 12])[0]
          for at in range(12, 12 + 16 * struct.unpack(">H", source[4:6])[0], 16)}
for name, table, place, value in (("1", b"maxp", 4, 0), ("2", b"hhea", 34, 60000), ("3", b"head", 18, 0), ("4", b"head", 18, 2048)):
    font = bytearray(source)
    font[tables[table] + place:tables[table] + place + 2] = struct.pack(">H", value)
    os.makedirs(name)
    open(name + "/font.ttf", "wb").write(font)
