"""Runs every test and closes with a line that counts them.

Unit tests are the GoogleTest programs build/tests/test_*. Program tests are the BASIC programs under
tests/programs: each line that prints says in a remark what it must print ("! => text"); a program may begin
with remarks "! args: ..." and "! input: ..." (one line of input each) and "! exit: N". A .session file is
what a person sees at the prompt: "> " and a line that is typed, and between them what is printed. A folder
beside either that has its name holds further files for it: they lie in the current folder when it runs.
"""
import concurrent.futures
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile

root = pathlib.Path(sys.argv[1])
long_run = "long" in sys.argv[2:]
only = [word for word in sys.argv[2:] if word != "long"]
environment = dict(os.environ, VLT_TEST_LONG="1" if long_run else "", VLT_ROOT=str(root))


def run_unit(program):
    with tempfile.TemporaryDirectory() as folder:
        result = subprocess.run([program, "--gtest_brief=1"], capture_output=True, text=True,
                                errors="replace", env=environment, cwd=folder)
    passed = sum(int(n) for n in re.findall(r"\[  PASSED  \] (\d+) test", result.stdout))
    failed = sum(int(n) for n in re.findall(r"(\d+) FAILED TEST", result.stdout))
    if result.returncode and not failed:
        failed = 1
    return passed, failed, "" if not failed else f"{program.name}\n{result.stdout[-8000:]}{result.stderr[-4000:]}"


def run_program(path):
    text = path.read_text(encoding="utf-8", errors="surrogateescape")
    if path.suffix == ".session":
        typed = re.findall(r"^> ?(.*)$", text, re.M)
        return compare(path, [], typed, re.findall(r"^(?!>|#)(.*)\n", text, re.M), 0)
    expected = re.findall(r"! =>(?: (.*))?$", text, re.M)
    arguments = re.findall(r"^! args: (.*)$", text, re.M)
    lines = re.findall(r"^! input: ?(.*)$", text, re.M)
    status = int((re.findall(r"^! exit: (\d+)$", text, re.M) or ["0"])[0])
    return compare(path, [path, *" ".join(arguments).split()], lines, expected, status)


def compare(path, arguments, lines, expected, status):
    with tempfile.TemporaryDirectory() as folder:
        if path.with_suffix("").is_dir():
            shutil.copytree(path.with_suffix(""), folder, dirs_exist_ok=True)
        try:
            result = subprocess.run([root / "build/vltwin", *arguments],
                                    input="".join(line + "\n" for line in lines).encode(), capture_output=True,
                                    env=environment, cwd=folder, timeout=120)
        except subprocess.TimeoutExpired:
            return 0, 1, f"{path.relative_to(root)}: still running after two minutes"
    printed = result.stdout.decode("utf-8", "surrogateescape").splitlines()
    if [line.rstrip() for line in printed] == [line.rstrip() for line in expected] and result.returncode == status:
        return 1, 0, ""
    report = [f"{path.relative_to(root)}: exit {result.returncode}"]
    for i in range(max(len(printed), len(expected))):
        got = printed[i] if i < len(printed) else None
        want = expected[i] if i < len(expected) else None
        if got is None or want is None or got.rstrip() != want.rstrip():
            report.append(f"  line {i + 1}: printed {got!r}, expected {want!r}")
            break
    report.append(result.stderr.decode("utf-8", "replace")[-2000:])
    return 0, 1, "\n".join(report)


def main():
    units = sorted((root / "build/tests").glob("test_*"))
    programs = sorted(path for path in (root / "tests/programs").rglob("*.*")
                      if path.suffix in (".bas", ".session"))
    jobs = [(run_unit, u) for u in units if os.access(u, os.X_OK) and u.is_file()]
    jobs += [(run_program, p) for p in programs]
    jobs = [job for job in jobs if not only or any(word in str(job[1].relative_to(root)) for word in only)]
    passed = failed = 0
    with concurrent.futures.ThreadPoolExecutor(max_workers=os.cpu_count()) as pool:
        for ok, bad, report in pool.map(lambda job: job[0](job[1]), jobs):
            passed, failed = passed + ok, failed + bad
            if report:
                print(report)
    print(f"{passed} passed, {failed} failed")
    return 1 if failed or not passed else 0


sys.exit(main())
