"""Writes screenshots for a visual check to BUILD/pictures: pictures.py ROOT BUILD

Charts: a sheet with all kinds, for several sizes and scales, and one with charts whose labels have little room.
Windows: examples and the programs in tests/pictures. The .user file of each program has the steps of its scripted user.
If Xvfb is installed, each window is shown with the fonts and colours of two desktops, light and dark, at several
scales, and with larger text.
"""
import concurrent.futures
import itertools
import os
import pathlib
import shutil
import struct
import subprocess
import sys
import tempfile
import zlib

root, build = pathlib.Path(sys.argv[1]), pathlib.Path(sys.argv[2])
folder = root / "tests/pictures"
target = build / "pictures"
GAP, GROUND = 8, b"\x70\x70\xa0"
displays = itertools.count(200, 10)  # xvfb-run would find the same free number for parallel runs
# Settings of desktops: the fonts for captions and for fixed pitch, and the background and text colour of each part.
FONTS = {"plasma": ("Noto Sans,10", "Hack,10"), "gnome": ("Cantarell,11", "DejaVu Sans Mono,11")}
COLOURS = {
    False: {"Window": ("239,240,241", "35,38,41"), "View": ("255,255,255", "35,38,41"),
            "Button": ("252,252,252", "35,38,41"), "Selection": ("61,174,233", "255,255,255"),
            "Tooltip": ("247,247,247", "35,38,41")},
    True: {"Window": ("42,46,50", "239,240,241"), "View": ("27,30,32", "239,240,241"),
           "Button": ("49,54,59", "239,240,241"), "Selection": ("61,174,233", "255,255,255"),
           "Tooltip": ("49,54,59", "239,240,241")},
}
# Desktop, dark, scale, and the first steps of the scripted user.
LARGER = "key Ctrl++\n" * 3
LOOKS = [("plasma", False, 1, ""), ("plasma", True, 1, ""), ("gnome", False, 1, ""), ("gnome", True, 1, ""),
         ("plasma", False, 1, LARGER), ("gnome", True, 1.25, ""), ("plasma", False, 1.5, ""), ("plasma", True, 2, "")]


def settings_of(desktop, dark):
    lines = [f"[Colors:{part}]\nBackgroundNormal={ground}\nBackgroundAlternate={ground}\nForegroundNormal={text}"
             for part, (ground, text) in COLOURS[dark].items()]
    captions, fixed = FONTS[desktop]
    about = "-1,5,50,0,0,0,0,0"
    lines.append(f"[General]\nfont={captions},{about}\nmenuFont={captions},{about}\nfixed={fixed},{about}\n")
    return "\n".join(lines)


def run(program, arguments, scale, steps="", desktop=None, dark=False):
    """Runs a program in an invisible window, with a window manager if one is installed. Returns its temporary folder."""
    there = tempfile.TemporaryDirectory()
    folder = pathlib.Path(there.name)
    (folder / "user").write_text(steps)
    settings = {"VLTTERM": "window", "VLTUSER": str(folder / "user"), "QT_SCALE_FACTOR": str(scale)}
    command = [build / "vltwin", program, *arguments]
    if desktop:
        (folder / "kdeglobals").write_text(settings_of(desktop, dark))
        beside = "openbox & sleep 1; " if shutil.which("openbox") else ""
        command = ["xvfb-run", "-a", "-n", str(next(displays)), "-s", "-screen 0 2600x1800x24", "sh", "-c",
                   f'{beside}"$0" "$@"; kill $!', *command]
        settings.update(QT_QPA_PLATFORM="xcb", XDG_CONFIG_HOME=there.name, XDG_CURRENT_DESKTOP="KDE",
                        KDE_SESSION_VERSION="5")
    else:
        settings["QT_QPA_PLATFORM"] = "offscreen"
    subprocess.run(command, cwd=there.name, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL,
                   env=dict(os.environ, **settings))
    return there


def read_bmp(path):
    """Returns the width of a picture, and its rows from the top."""
    data = path.read_bytes()
    start, = struct.unpack_from("<I", data, 10)
    width, height = struct.unpack_from("<ii", data, 18)
    length = (width * 3 + 3) // 4 * 4
    rows = []
    for y in reversed(range(height)):
        row = bytearray(data[start + y * length:start + y * length + width * 3])
        row[0::3], row[2::3] = row[2::3], row[0::3]
        rows.append(bytes(row))
    return width, rows


def cut(width, rows):
    """Returns the picture without the black screen around the windows."""
    used = [y for y, row in enumerate(rows) if any(row)]
    left = min(len(rows[y]) - len(rows[y].lstrip(b"\0")) for y in used) // 3
    right = (max(len(rows[y].rstrip(b"\0")) for y in used) + 2) // 3
    return right - left, [row[left * 3:right * 3] for row in rows[used[0]:used[-1] + 1]]


def write_sheet(path, pictures, columns):
    lines = []
    for at in range(0, len(pictures), columns):
        beside = pictures[at:at + columns]
        for y in range(max(len(rows) for _, rows in beside) + GAP):
            lines.append(b"".join((rows[y] if y < len(rows) else GROUND * width) + GROUND * GAP
                                  for width, rows in beside))

    def chunk(kind, content):
        return struct.pack(">I", len(content)) + kind + content + struct.pack(">I", zlib.crc32(kind + content))

    length = max(map(len, lines))
    size = struct.pack(">IIBBBBB", length // 3, len(lines), 8, 2, 0, 0, 0)
    pixels = zlib.compress(b"".join(b"\0" + line + GROUND * ((length - len(line)) // 3) for line in lines), 3)
    path.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", size) + chunk(b"IDAT", pixels) + chunk(b"IEND", b""))


target.mkdir(exist_ok=True)
for columns, lines in ((80, 20), (40, 10), (160, 50)):
    for scale in (1, 2):
        with run(folder / "charts.bas", ["-ARG", str(columns), str(lines)], scale) as there:
            pictures = [read_bmp(path) for path in sorted(pathlib.Path(there).glob("*.bmp"))]
        write_sheet(target / f"charts-{columns}x{lines}-at-{scale}.png", pictures, 4)
with run(folder / "crowded_charts.bas", [], 1) as there:
    pictures = [read_bmp(path) for path in sorted(pathlib.Path(there).glob("*.bmp"))]
write_sheet(target / "charts-crowded.png", pictures, 4)
has_screen = shutil.which("xvfb-run") is not None


def show(program, arguments, steps, desktop, dark, scale, first):
    shot = "screen" if has_screen else "picture"
    with run(program, arguments, scale, first + steps + f"{shot} seen.bmp\n", desktop, dark) as there:
        width, rows = read_bmp(pathlib.Path(there) / "seen.bmp")
    return cut(width, rows) if has_screen else (width, rows)


with concurrent.futures.ThreadPoolExecutor(4) as pool:
    for path in sorted(folder.glob("*.user")):
        program = root / "examples" / f"{path.stem}.bas"
        arguments = []
        if not program.exists():
            program, arguments = path.with_suffix(".bas"), ["-ARG", root / "examples/order_entry.bas"]
        looks = LOOKS if has_screen else [(None, False, scale, "") for scale in (1, 1.5, 2)]
        pictures = pool.map(lambda look: show(program, arguments, path.read_text(), *look), looks)
        write_sheet(target / f"{path.stem}.png", list(pictures), 4 if has_screen else 3)
print(*sorted(target.glob("*.png")), sep="\n")
