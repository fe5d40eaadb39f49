"""Runs all tests and prints their number at the end: run_tests.py ROOT BUILD [long] [WORD ...]

Unit tests are the GoogleTest programs BUILD/tests/test_*.

Program tests are the BASIC programs under tests/programs. Each line that prints has a remark with the expected output:
"! => text". Further remarks:
  ! args: WORDS                     arguments of the program
  ! input: TEXT                     a line of input; several of these are possible
  ! exit: N                         the expected exit code
  ! terminals: script window remote guest
                                    runs the program on each of these, with the same expected lines. "remote" is a
                                    window that shows a program of another machine; "guest" is the same for a host that
                                    isn't trusted. In a window, a scripted user types the input.
  ! user: STEP                      a step of that user instead (src/host/scripted_user.h describes them)
  ! not elsewhere: REASON           "long" also runs all other programs as "remote", except for those with this remark
  ! bus                             runs the program with its own message bus, which starts the services that the test's
                                    folder describes in dbus-1/services
  ! root                            skips the program for other users
  ! unreadable lines                allows lines that don't compile
  ! beside: COMMAND                 a shell command that runs at the same time; $PORT is a free port for both
  ! beside => TEXT                  a line that this command must print
  ! commas                          runs the program again with decimal commas; the output may differ only in these
                                    characters
  ! databases: sqlite postgresql mariadb
                                    runs the program with each of them (databases.py)

A .session file contains what a user sees at the prompt: "> " and a typed line, and between these the output, including
messages. A folder next to either kind of test that has its name contains further files: they are copied to the current
folder of the test.
"""
import collections
import concurrent.futures
import contextlib
import os
import pathlib
import re
import shutil
import signal
import socket
import subprocess
import sys
import tempfile

import databases

long_run = "long" in sys.argv[3:]
minutes = 30 if long_run else 2  # limit for a program
unit_minutes = 120 if long_run else 10
shares = {"test_keyed": 8}  # number of processes for unit tests that mostly wait

# Makes the tests independent of the machine: without a user's settings, with the fonts that the build installs, and
# with folder names that need no quotes in commands, wherever the project is.
common = tempfile.TemporaryDirectory(prefix="vlt-tests.")
root, build = pathlib.Path(common.name, "source"), pathlib.Path(common.name, "build")
for link, target in ((root, sys.argv[1]), (build, sys.argv[2])):
    link.symlink_to(pathlib.Path(target).resolve())
fonts = pathlib.Path(common.name, "fonts.conf")
fonts.write_text("<fontconfig><include>/etc/fonts/fonts.conf</include>" + "".join(
    f"""<match><test name="family"><string>{usual}</string></test><edit name="family" mode="prepend" binding="strong">
<string>Liberation {face}</string></edit></match>""" for usual, face in (("monospace", "Mono"), ("sans-serif", "Sans"))
) + "</fontconfig>")


def is_of_this_machine(name):
    """Returns True for the user's own settings for desktop and network."""
    return (name.startswith(("QT_", "LC_")) or name.lower().endswith("_proxy")
            or name in ("LANGUAGE", "VLTINI", "XDG_CURRENT_DESKTOP"))


# Settings for countries that write 0,25 and 1.000.
with_commas = {"VLTINI": str(pathlib.Path(common.name, "commas.ini"))}
pathlib.Path(with_commas["VLTINI"]).write_text("[Config]\nCommandline=-DP=44 -TH=46 -!D\n")
environment = os.environ  # for everything that is started here, including databases
for name in filter(is_of_this_machine, list(environment)):
    del environment[name]
environment.update(XDG_CONFIG_HOME=common.name, LC_ALL="C.UTF-8", FONTCONFIG_FILE=str(fonts),
                   SHELL="/bin/sh",  # for SHELL and INVOKE; "echo" differs between shells
                   VLT_TEST_LONG="1" if long_run else "", VLT_ROOT=str(root), VLT_BUILD=str(build),
                   PYTHONPATH=str(root / "tests"),  # for wire.py
                   DBUS_SESSION_BUS_ADDRESS="unix:path=/dev/null",  # tests must not reach a user's desktop
                   DBUS_SYSTEM_BUS_ADDRESS="unix:path=/dev/null")
if os.path.exists("/etc/odbcinst.ini"):  # otherwise PostgreSQL's driver writes a log for each connection
    drivers = pathlib.Path("/etc/odbcinst.ini").read_text()
    pathlib.Path(common.name, "odbcinst.ini").write_text(re.sub(r"(?m)^CommLog *=.*", "CommLog=0", drivers))
    environment["ODBCSYSINI"] = common.name

groups = set()  # running process groups
left_out = []  # the reason for each test that can't run on this machine
is_ending = False


def end_all(number, _):
    """Signal handler: when the tests are stopped, ends their processes and removes their files."""
    global is_ending
    is_ending = True
    for group in list(groups):
        end_group(group)
    raise SystemExit(128 + number)


def new_folder():
    """Returns a temporary folder. Processes of a test may still write there while it is removed."""
    return tempfile.TemporaryDirectory(ignore_cleanup_errors=True)


def end_group(group):
    with contextlib.suppress(ProcessLookupError):
        os.killpg(group, signal.SIGKILL)


def plain(name):
    return name.lower().replace("_", "")


only = [plain(word) for word in sys.argv[3:] if word != "long"]


def is_wanted(name):
    return not only or any(word in plain(name) for word in only)


def faults_in(report):
    """Returns a sanitizer's report without leaks in system libraries."""
    text = report.read_text(errors="replace")
    if "LeakSanitizer" in text:
        text = "\n\n".join(leak for leak in text.split("\n\n")
                           if " leak of " in leak and re.search(r" \.\./\.\./(src|tests)/", leak))
    return text[:8000]


def run(command, folder, settings={}, errors=subprocess.PIPE, input=None, timeout=None):
    """Returns the completed process, and the reports of the sanitizers on it and on all processes that it has started.
    Those that are still running are ended."""
    with new_folder() as reports, new_folder() as configuration:
        checks = f"log_path={reports}/report:print_stacktrace=1:allocator_may_return_null=1"
        process = subprocess.Popen(command, stdin=subprocess.PIPE if input is not None else None,
                                   stdout=subprocess.PIPE, stderr=errors, cwd=folder, start_new_session=True,
                                   env=dict(environment, XDG_CONFIG_HOME=configuration, **settings,
                                            ASAN_OPTIONS=checks, UBSAN_OPTIONS=checks,
                                            LSAN_OPTIONS="exitcode=0"))  # the reports are enough
        groups.add(process.pid)
        try:
            output, messages = process.communicate(input, 0 if is_ending else timeout)
        finally:
            end_group(process.pid)
            process.wait()
            groups.discard(process.pid)
        result = subprocess.CompletedProcess(command, process.returncode, output, messages)
        return result, "".join(faults_in(report) for report in sorted(pathlib.Path(reports).iterdir()))


def run_unit(program, cases, share=0, of=1):
    """Runs the cases of a unit test, or only every `of`-th one."""
    with new_folder() as folder:
        try:
            result, faults = run([program, "--gtest_brief=1", "--gtest_filter=" + ":".join(cases)], folder,
                                 {"GTEST_TOTAL_SHARDS": str(of), "GTEST_SHARD_INDEX": str(share)},
                                 timeout=60 * unit_minutes)
        except subprocess.TimeoutExpired as stopped:
            shown = (stopped.stdout or b"").decode(errors="replace")[-4000:]
            return 0, 1, f"{program.name}: still running after {unit_minutes} minutes\n{shown}"
    output = result.stdout.decode(errors="replace")
    passed = sum(int(n) for n in re.findall(r"\[  PASSED  \] (\d+) test", output))
    failed = sum(int(n) for n in re.findall(r"(\d+) FAILED TEST", output))
    left_out.extend(re.findall(r": Skipped\n(.+)", output))
    if (result.returncode or faults) and not failed:
        failed = 1
    errors = result.stderr.decode(errors="replace")
    return passed, failed, f"{program.name}\n{output[-8000:]}{errors[-4000:]}{faults}" if failed else ""


def cases_of(program):
    """Returns the cases of a unit test whose names match the given words."""
    if is_wanted(program.name):
        return ["*"]
    cases, suite = [], ""
    for line in subprocess.run([program, "--gtest_list_tests"], capture_output=True, text=True).stdout.splitlines():
        name = line.split("#")[0].strip()
        if not line.startswith(" "):
            suite = name
        elif is_wanted(suite + name):
            cases.append(suite + name)
    return cases


def unreadable(path):
    """Returns the lines that don't compile. With SETERR *PROCEED, such a line would be skipped, and its check too."""
    with new_folder() as folder:
        listing, _ = run([build / "vltwin"], folder, input=f'LOAD "{path}"\nLIST\n'.encode(), timeout=60 * minutes)
    return re.findall(r"(?m)^\d+\?.*", listing.stdout.decode(errors="replace"))


def run_session(path, numbered):
    """Runs a session at the prompt: lines after "> " are typed, those after "#" are remarks, all others are output."""
    rows = [row for row in numbered if not row[1].startswith("#")]
    typed = [text[1:].removeprefix(" ") for _, text in rows if text.startswith(">")]
    return compare(path, [], typed, [row for row in rows if not row[1].startswith(">")], None)


def run_program(path):
    lines = path.read_text(encoding="utf-8", errors="surrogateescape").removesuffix("\n").split("\n")

    def remarks(pattern):
        """Returns the line number and the group of each match."""
        found = [(number, re.search(pattern, line)) for number, line in enumerate(lines, 1)]
        return [(number, match[1] or "") for number, match in found if match]

    if path.suffix == ".session":
        return run_session(path, enumerate(lines, 1))
    if remarks(r"^! root$()") and os.geteuid() != 0:
        left_out.append("only root can try links of others")
        return 0, 0, ""
    arguments = " ".join(text for _, text in remarks(r"^! args: (.*)$")).split()
    typed = [text for _, text in remarks(r"^! input: ?(.*)$")]
    status = int((remarks(r"^! exit: (\d+)$") or [(0, "0")])[0][1])
    steps = [text for _, text in remarks(r"^! user: (.*)$")]
    if not steps:
        steps = [step for line in typed for step in ("type " + line, "key Enter")]
    passed, failed, reports = 0, 0, []
    if not remarks(r"^! unreadable lines()") and (faulty := unreadable(path)):
        failed, reports = 1, [f"{path.relative_to(root)}: lines that cannot be read", *faulty]
    terminals = (remarks(r"^! terminals: (.*)$") or [(0, "script")])[0][1].split()
    if long_run and not {"remote", "guest"} & {*terminals} and not remarks(r"^! not elsewhere: (.+)$"):
        terminals.append("remote")
    wanted = (remarks(r"^! databases: (.*)$") or [(0, "")])[0][1].split()
    commas = [False] + [True] * bool(remarks(r"^! commas$()"))
    for terminal, database, commas in [(t, d, c) for t in terminals for d in wanted or [""] for c in commas]:
        if database and not databases.is_there(database):
            left_out.append("no " + databases.SERVERS.get(database, database))
            continue
        ok, bad, report = compare(path, [path, *arguments], typed, remarks(r"! =>(?: (.*))?$"), status,
                                  None if terminal == "script" else steps, database, bool(remarks(r"^! bus$()")),
                                  "".join(text for _, text in remarks(r"^! beside: (.*)$")),
                                  [text for _, text in remarks(r"^! beside => (.*)$")],
                                  {"remote": "me@here", "guest": "guest@here"}.get(terminal), commas)
        passed, failed = passed + ok, failed + bad
        if report:
            reports.append(f"({terminal} {database}{'with commas' * commas}) {report}")
    return passed, failed, "\n".join(reports)


@contextlib.contextmanager
def beside(command, ends, folder, settings):
    """Runs a shell command until the `with` block ends. `ends`: waits a while for the command to end by itself.
    Yields a list that finally contains the lines that the command has printed."""
    with socket.socket() as free:
        free.bind(("127.0.0.1", 0))
        settings["PORT"] = str(free.getsockname()[1])
    lines = []
    with tempfile.TemporaryFile("w+") as output:
        shell = subprocess.Popen(command, shell=True, cwd=folder, env=dict(environment, **settings),
                                 stdin=subprocess.DEVNULL, stdout=output, start_new_session=True)
        try:
            yield lines
            with contextlib.suppress(subprocess.TimeoutExpired):
                shell.wait((120 if long_run else 10) if ends else 0)
        finally:
            with contextlib.suppress(ProcessLookupError):
                os.killpg(shell.pid, signal.SIGTERM)
            shell.wait()
        output.seek(0)
        lines += output.read().splitlines()


def compare(path, arguments, typed, expected, status, steps=None, database="", bus=False, other="", heard=(),
            host=None, commas=False):
    name = path.relative_to(root)
    settings = dict(with_commas) if commas else {}
    with new_folder() as folder, tempfile.NamedTemporaryFile("w", encoding="utf-8") as user:
        if steps is not None:
            user.write("".join(step + "\n" for step in steps))
            user.flush()
            settings.update(VLTTERM="window", VLTUSER=user.name, QT_QPA_PLATFORM="offscreen")
        if host:  # the program runs on "another machine", and its window is on this one
            known = shutil.copy(root / "tests/without_ssh.ini", folder)  # the test may write to it
            settings.update(VLTSSH=str(root / "tests/without_ssh"), VLTINI=known,
                            VLT_TEST_LONG="")  # endurance is only tested locally
            arguments = [f"ssh://{host}/{arguments[0]}", *arguments[1:]]
        if database:
            settings.update(databases.settings(database, folder))
        if path.with_suffix("").is_dir():
            shutil.copytree(path.with_suffix(""), folder, dirs_exist_ok=True)
        command = [build / "vltwin", *arguments]
        if bus:
            command = ["dbus-run-session", "--", *command]
            settings.update(XDG_DATA_HOME=folder, XDG_DATA_DIRS=folder, XDG_RUNTIME_DIR=folder)
        try:
            with beside(other, heard, folder, settings) if other else contextlib.nullcontext([]) as lines:
                result, faults = run(command, folder, settings, timeout=60 * minutes,
                                     errors=subprocess.PIPE if arguments else subprocess.STDOUT,
                                     input="".join(line + "\n" for line in typed).encode())
        except subprocess.TimeoutExpired:
            return 0, 1, f"{name}: still running after {minutes} minutes"
    if heard and lines != list(heard):
        return 0, 1, f"{name}: the command beside it printed {lines}"
    return judge(name, result, faults, expected, status, commas)


def judge(name, result, faults, expected, status, commas=False):
    """Compares output and exit code with the expected ones. With decimal commas, only points and commas may differ."""
    printed = [line.rstrip() for line in result.stdout.decode("utf-8", "surrogateescape").splitlines()]
    wanted = [text.rstrip() for _, text in expected]
    if commas:
        printed, wanted = ([line.replace(",", ".") for line in lines] for lines in (printed, wanted))
    if printed == wanted and status in (None, result.returncode) and not faults:
        return 1, 0, ""
    report = [f"{name}: exit {result.returncode}"]
    differing = next((i for i, (got, want) in enumerate(zip(printed, wanted)) if got != want),
                     min(len(printed), len(wanted)))
    if differing < len(wanted):
        got = repr(printed[differing]) if differing < len(printed) else "nothing more"
        report.append(f"{name}:{expected[differing][0]}: expected {wanted[differing]!r}, printed {got}")
    elif differing < len(printed):
        report.append(f"{name}:{expected[-1][0] if expected else 1}: printed {printed[differing]!r} behind the last line")
    report.append((result.stderr or b"").decode("utf-8", "replace")[-2000:] + faults)
    return 0, 1, "\n".join(report)


def anchors_of(path):
    """Returns the anchors of a page, as common Markdown viewers generate them from its headings."""
    known, anchors = collections.Counter(), set()
    for heading in re.findall(r"^#+ (.*)$", without_programs(path), re.M):
        anchor = re.sub(r"[^\w\- ]", "", heading.lower()).replace(" ", "-")
        anchors.add(f"{anchor}-{known[anchor]}" if known[anchor] else anchor)
        known[anchor] += 1
    return anchors


def without_programs(path):
    return re.sub(r"^```.*?^```$", "", path.read_text(encoding="utf-8"), flags=re.M | re.S)


def dead_links(path):
    for link in re.findall(r"\]\(([^)\s]+)\)", re.sub(r"`[^`\n]*`", "", without_programs(path))):
        file, _, anchor = link.partition("#")
        page = path.parent / file if file else path
        if "://" not in link and (not page.exists() or anchor and anchor not in anchors_of(page)):
            yield link


def run_page(path, commas=False):
    """Runs the programs of a documentation page: all ```basic blocks, exactly as a reader would copy them. Lines with
    "! =>" contain the expected output. Programs below the same heading share a folder. With "<!-- one folder -->", all
    programs of the page do.

    Other blocks are "```basic NAME", a file for these programs, and "```session", which has the format of a .session
    file. "<!-- program" to "-->" is a program that readers don't see. It creates what they already have, such as a
    table.

    Remarks before a program:
      <!-- input: A|B -->    lines of input
      <!-- user: A|B -->     steps of a user at a window
      <!-- exit: 1 -->       the expected exit code
      <!-- shown -->         the program isn't run
      <!-- points -->        the program isn't run a second time with decimal commas, as all others are

    Pictures that the steps take are copied to BUILD/pictures, for docs/pictures."""
    name = path.relative_to(root)
    lines = path.read_text(encoding="utf-8").split("\n")
    has_one_folder = "<!-- one folder -->" in lines
    reports = [f"{name}: nothing stands at {link}" for link in dead_links(path)]
    passed, failed, wishes = 0, len(reports), {}
    with contextlib.ExitStack() as all_folders:
        folder = None
        number = 0
        while number < len(lines):
            line = lines[number]
            number += 1
            if re.match(r"#+ ", line) and not has_one_folder:
                folder = None
            if wish := re.match(r"<!-- (input|user|exit|shown|points)(?:: (.*))? -->$", line):
                wishes[wish[1]] = wish[2] or ""
            if line == "```session" and not commas:
                end = lines.index("```", number)
                ok, bad, report = run_session(path, enumerate(lines[number:end], number + 1))
                passed, failed, number = passed + ok, failed + bad, end + 1
                reports += [report] * bad
            if not (fence := re.match(r"```basic ?(.*)$", line) or re.match(r"<!-- program()$", line)):
                continue
            end = lines.index("```" if line[0] == "`" else "-->", number)
            text, first, number = lines[number:end], number, end + 1
            wished, wishes = wishes, {}
            if "shown" in wished or commas and "points" in wished:
                continue
            folder = folder or all_folders.enter_context(new_folder())
            program = pathlib.Path(folder, fence[1] or "example.bas")
            program.write_text("\n".join(text) + "\n", encoding="utf-8")
            if fence[1]:
                continue
            expected = [(first + i, found[1] or "") for i, row in enumerate(text, 1)
                        if (found := re.search(r"! =>(?: (.*))?$", row))]
            typed = wished.get("input", "").replace("|", "\n") + "\n"
            # A program that a recipe calls may be replaced by one in its folder.
            settings = {"EXAMPLES": str(root / "examples"), "PATH": f"{folder}:{build}:{environment['PATH']}",
                        **(with_commas if commas else {})}
            if "user" in wished:
                pathlib.Path(folder, "steps").write_text(wished["user"].replace("|", "\n") + "\n", encoding="utf-8")
                settings.update(VLTTERM="window", VLTUSER="steps", QT_QPA_PLATFORM="offscreen")
            try:
                result, faults = run([build / "vltwin", program.name], folder, settings, input=typed.encode(),
                                     timeout=60 * minutes)
                if "user" in wished and not expected:
                    result.stdout = b""  # the captions of a form, which its picture shows
                ok, bad, report = judge(name, result, faults, expected, int(wished.get("exit", 0)), commas)
            except subprocess.TimeoutExpired:
                ok, bad, report = 0, 1, f"{name}: still running after {minutes} minutes"
            passed, failed = passed + ok, failed + bad
            if report:
                reports.append(f"(program at line {first}{', with commas' * commas}) {report}")
            for picture in pathlib.Path(folder).glob("*.png") if "user" in wished and not commas else []:
                (build / "pictures").mkdir(exist_ok=True)
                shutil.copy(picture, build / "pictures")
    return passed, failed, "\n".join(reports)


def main():
    # These handlers also enable the signals for the programs under test, even if the shell has disabled them.
    for number in (signal.SIGINT, signal.SIGTERM):
        signal.signal(number, end_all)
    if signal.getsignal(signal.SIGHUP) == signal.SIG_IGN:  # because of nohup
        signal.signal(signal.SIGHUP, lambda *_: None)
    else:
        signal.signal(signal.SIGHUP, end_all)
    units = [path for path in sorted((build / "tests").glob("test_*")) if os.access(path, os.X_OK) and path.is_file()]
    programs = sorted(path for path in (root / "tests/programs").rglob("*.*")
                      if path.suffix in (".bas", ".session"))
    jobs = [(run_unit, unit, cases, share, shares.get(unit.name, 1))
            for unit in units if (cases := cases_of(unit)) for share in range(shares.get(unit.name, 1))]
    jobs += [(run_program, path) for path in programs if is_wanted(str(path.relative_to(root)))]
    pages = [root / "README.md", *sorted((root / "docs").rglob("*.md"))]
    jobs += [(run_page, page, commas) for page in pages if is_wanted(str(page.relative_to(root)))
             for commas in (False, True)]
    passed = failed = 0
    with concurrent.futures.ThreadPoolExecutor(max_workers=os.cpu_count()) as pool:
        for ok, bad, report in pool.map(lambda job: job[0](*job[1:]), jobs):
            passed, failed = passed + ok, failed + bad
            if report:
                print(report, flush=True)
    rest = f", {len(left_out)} left out: {', '.join(sorted({*left_out}))}" if left_out else ""
    print(f"{passed} passed, {failed} failed{rest}")
    return 1 if failed or not passed else 0


sys.exit(main())
