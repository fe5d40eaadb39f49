"""Refuses five logins, and prints what it has received."""
import os
import socket
import ssl
import struct
import subprocess

subprocess.run("openssl req -x509 -newkey rsa:2048 -nodes -days 9 -keyout own.pem -out c.pem -subj /CN=db1 2>/dev/null"
               " && cat c.pem >>own.pem", shell=True, check=True)
context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
context.load_cert_chain("own.pem")
port = socket.create_server(("127.0.0.1", int(os.environ["PORT"])))
open("listens", "w").close()


def read(line):
    """Returns the next packet, or an empty one at the end of the connection."""
    text = b""
    while len(text) < 4 or len(text) < 4 + int.from_bytes(text[:3], "little"):
        more = line.recv(4096)
        if not more:
            return b""
        text += more
    return text[4:]


def send(line, number, text):
    line.sendall(len(text).to_bytes(3, "little") + bytes([number]) + text)


for offers_tls, way in ((True, "native"), (True, "mysql_clear_password"),
                        (False, "native"), (False, "mysql_clear_password"), (False, "dialog")):
    able = 0x8 | 0x200 | 0x8000 | 0x80000 | (0x800 if offers_tls else 0)
    line, _ = port.accept()
    send(line, 0, b"\x0a5.7.40\0" + bytes(4) + b"12345678\0"
         + struct.pack("<HBHHB", able & 0xFFFF, 33, 2, able >> 16, 21)
         + bytes(10) + b"123456789012\0mysql_native_password\0")
    number, login = 2, read(line)
    if len(login) == 32:  # only the request for TLS
        line = context.wrap_socket(line, server_side=True)
        number, login = 3, read(line)
    heard = "nothing" if b"geheim" not in login else "the password"
    if way == "native":
        heard = "scrambled" if b"anna\0\x14" in login else heard
    else:
        send(line, number, b"\xfe" + way.encode() + b"\0" + (b"\4Password: " if way == "dialog" else b""))
        heard = read(line).rstrip(b"\0").decode("latin-1") or "nothing"
        number += 2
    print(f"{way}: {heard}, " + ("by TLS" if isinstance(line, ssl.SSLSocket) else "in plain text"), flush=True)
    try:
        send(line, number, b"\xff" + struct.pack("<H", 1045) + b"#28000Nobody comes in here")
    except OSError:
        pass
    line.close()
