"""The office and a customer with their browsers, and then a client that sends random data."""
import http.client
import os
import random
import re
from urllib.parse import quote_plus, urlencode

from wire import connect

port = int(os.environ["PORT"])
connect(port).close()


def ask(method, path, body=None, **head):
    line = http.client.HTTPConnection("127.0.0.1", port, timeout=100)
    line.request(method, path, body, {name.replace("_", "-"): text for name, text in head.items()})
    answer = line.getresponse()
    return answer, re.sub("<style>.*?</style>|<title>.*?</title>|<.*?>", "", answer.read().decode("cp1252"))


def show(answer, text):
    print(answer.status, text.strip())


def upload(text):
    return b'--next\r\nContent-Disposition: form-data; name="list"\r\n\r\n' + text + b"\r\n--next--\r\n"


PRICES = "code;name;price\nNUT;Flügelmutter;0,13\n\nSAW;Saw;12,05\nLAMP;Lamp;ask us\nSET;Set;2.000\nBOLT;Bolt M8;0.27\n"
ORDER = "article=NUT&number=12&name=" + quote_plus("&#321;ukasz Müller <b>", encoding="cp1252")
show(*ask("POST", "/order", "article=NUT&number=%zz&name=x"))
show(*ask("POST", "/prices", upload(b"")))
show(*ask("POST", "/login", "password=nuts"))
answer, _ = ask("POST", "/login", urlencode({"password": "Šrouby&bolts"}, encoding="cp1252"))
print(answer.status)
cookie = answer.headers["Set-Cookie"].split(";")[0]
show(*ask("POST", "/prices", upload(PRICES.encode("cp1252")), Cookie=cookie))
show(*ask("POST", "/prices", upload("code;name;price\nKEY;Šestihran;1,50\nBOLT;Bolt;0,3\n".encode()), Cookie=cookie))
show(*ask("POST", "/order", ORDER))
show(*ask("GET", "/office", Cookie=cookie))
print(ask("POST", "/order", "x" * 5000)[0].status)

# Damaged requests, half of them with the office's cookie. Each gets an answer, or the connection is closed.
chance = random.Random(7)
requests = [f"{head}\r\nCookie: {cookie}\r\nContent-Length: {len(body)}\r\n\r\n".encode() + body for head, body in (
    ("POST /order HTTP/1.1", ORDER.encode()), ("POST /prices HTTP/1.1", upload(PRICES.encode())),
    ("POST /login HTTP/1.1", b"password=%zz%"), ("GET / HTTP/1.1", b""), ("HEAD / HTTP/1.1", b""))]
for _ in range(20000 if os.environ["VLT_TEST_LONG"] else 2000):
    text = bytearray(*chance.choices(requests, (9, 1, 5, 5, 2)))
    for _ in range(chance.randrange(4)):
        at = chance.randrange(len(text))
        text[at:at + chance.choice((0, 0, 1, 9))] = chance.choice(
            (b"", b"%", b"\0", b"\x8a", b"\r\n", b'"', b";", b"9" * 9, b"\x1b", bytes([chance.randrange(256)]) * chance.randrange(3000)))
    line = connect(port)
    line.sendall(text)
    line.close()
print("still open" if ask("GET", "/")[0].status == 200 else "closed")
