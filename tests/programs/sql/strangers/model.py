"""Reads the steps of the program, each with the whole table after it, and checks the table."""
import sys
from decimal import Decimal

ROW = b"row "
SINCE = b"2020-02-29"  # the column's default
columns, rows, step = [], None, b""


def text(field):
    """Returns a bytea value in PostgreSQL's notation."""
    value = bytes.fromhex(field.decode())
    return bytes.fromhex(value[2:].decode()) if value.startswith(b"\\x") else value


def same(field, value, column):
    if field == b"-" or value is None:
        return (field == b"-") == (value is None)
    return Decimal(text(field).decode()) == value if isinstance(value, Decimal) else text(field) == value


def wanted(step, before):
    """Returns the correct rows: fields that haven't changed, and new values."""
    word, *rest = step.split(b" ")
    after = {key: list(row) for key, row in before.items()}
    if word in (b"start", b"keep"):
        return after
    key = int(rest[0])
    if word == b"drop":
        del after[key]
    elif word == b"copy":
        assert key > max(before), "its number was there already"
        copied = (b"name", b"note", b"photo", b"at")
        after[key] = [SINCE if column == b"since" else None if field == b"-" or column not in copied else text(field)
                      for column, field in zip(columns, before[int(rest[1])])]
    elif word == b"new":
        assert key > max(before, default=0), "its number was there already"
        after[key] = [None] * len(columns)
        after[key][:4] = rest[1], Decimal(rest[2].decode()), Decimal(1), SINCE
    else:
        at = columns.index(rest[1])
        old, value = before[key][at], b" ".join(rest[2:])
        isLong = at == columns.index(b"note") and old != b"-" and len(text(old)) > 4096
        assert isLong == (word == b"refuse"), "a text is refused when its end would be lost, and only then"
        if rest[1] in (b"price", b"qty"):
            number = Decimal(value.decode())
            if number == 0 and old == b"-":  # is shown as 0
                return after
            after[key][at] = number
            if rest[1] == b"qty":
                after[key][at + 1] = number * 2
        elif word != b"refuse":
            after[key][at] = text(old) + value if word == b"add" and old != b"-" else value
    return after


def check(step, before, after):
    expected = wanted(step, before)
    assert expected.keys() == after.keys(), f"rows {list(after)}, not {list(expected)}"
    for key, row in expected.items():
        for column, field, value in zip(columns, after[key], row):
            isOld = key in before and value is before[key][columns.index(column)]
            assert field == value if isOld else same(field, value, column), f"{key} {column}: {field[:80]}, not {value}"


steps = []
for line in open("steps", "rb").read().split(b"\r\n")[:-1]:
    word, _, rest = line.partition(b" ")
    if word == b"columns":
        columns = rest.split(b",")[:-1]
    elif line.startswith(ROW):
        key, *fields = rest.split(b" ")
        steps[-1][1][int(key)] = fields[:len(columns)]
    else:
        steps.append((line, {}))
for (_, before), (step, after) in zip(steps, steps[1:]):
    try:
        check(step, before, after)
    except AssertionError as error:
        sys.exit(print(f"{step[:80]}: {error}"))
print("as the model says")
