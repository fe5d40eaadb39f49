"""Databases for programs with a remark like "! databases: sqlite postgresql mariadb".

Such a program runs once with each of them, with the same expected lines. It gets an empty database as the data source
"test", and must write TEST_TABLES before the name of a table; this is empty for "file". Further names are "mysql"
(MariaDB through its own library), "ado" (PostgreSQL through vltado), "db2" (PostgreSQL as if it were DB2) and "oci"
(MariaDB with Oracle's SQL mode).

A server starts when the first program needs it, without network ports. It ends with this process, however that ends.
Databases that aren't installed are left out.
"""
import atexit
import functools
import glob
import os
import pathlib
import shutil
import subprocess
import tempfile
import threading
import time

os.environ["PATH"] += ":/usr/sbin"  # for mariadbd; the PATH of ordinary users doesn't contain it
unpacked = str(pathlib.Path(__file__).resolve().parent.parent / "build/servers")
postgresql = sorted(glob.glob("/usr/lib/postgresql/*/bin") or glob.glob(unpacked + "/usr/lib/postgresql/*/bin"))[-1:]
locks = {"postgresql": threading.Lock(), "mariadb": threading.Lock()}
folders = {}
count = 0
# Unusual settings, as companies have them for other software. Programs must work the same.
DEFAULTS = {
    "postgresql": ["--TimeZone=Asia/Kolkata", "--DateStyle=German,DMY", "--bytea_output=escape",
                   "--standard_conforming_strings=off", "--default_transaction_isolation=serializable",
                   "--quote_all_identifiers=on", "--idle_in_transaction_session_timeout=1s"],
    "mariadb": ["--sql-mode=ANSI_QUOTES", "--autocommit=0", "--completion-type=CHAIN", "--default-time-zone=+05:30",
                "--character-set-server=latin1", "--skip-character-set-client-handshake",
                "--transaction-isolation=READ-UNCOMMITTED", "--idle-transaction-timeout=1",
                "--idle-readonly-transaction-timeout=1"]}
SERVERS = {"mysql": "mariadb", "ado": "postgresql", "db2": "postgresql", "oci": "mariadb"}  # stand-ins


@functools.cache
def can_run_postgresql():
    """Returns False if the server's user has no access to its program. A shell starts the program, so that the
    permissions of that user apply."""
    return bool(postgresql) and subprocess.run(as_user(["sh", "-c", '"$0" --version', postgresql[0] + "/postgres"]),
                                               cwd="/", capture_output=True).returncode == 0


def is_there(database):
    needs = {"file": True, "sqlite": True, "postgresql": can_run_postgresql(),
             "mariadb": all(map(shutil.which, ["mariadbd", "mariadb-install-db", "mariadb"]))}
    return bool(needs[SERVERS.get(database, database)])


def as_user(command):
    """Returns a command that runs as an ordinary user and ends with the tests. Both servers refuse to run as root."""
    user = ["--reuid=nobody", "--regid=nogroup", "--clear-groups"] if os.getuid() == 0 else []
    return ["setpriv", "--pdeathsig=KILL", *user, *map(str, command)]


def make_data(database, data):
    """Creates the server's own files. On a busy machine, this sometimes fails, so it is tried three times."""
    if database == "postgresql":
        command = [postgresql[0] + "/initdb", "-A", "trust", "--no-sync", "-U", "tester", "--locale-provider=icu",
                   "--icu-locale=en", "-D", data]
    else:
        command = ["mariadb-install-db", "--no-defaults", "--auth-root-authentication-method=normal",
                   f"--datadir={data}", "--skip-test-db"]
    for _ in range(3):
        made = subprocess.run(as_user(command), capture_output=True, text=True, cwd="/")
        if made.returncode == 0:
            return
        shutil.rmtree(data, ignore_errors=True)
    raise RuntimeError(f"{made.stdout}{made.stderr}")


def start(database):
    folder = pathlib.Path(tempfile.mkdtemp(prefix="vlt-db."))
    folder.chmod(0o777)
    data = folder / "data"
    make_data(database, data)
    if database == "postgresql":
        command = [postgresql[0] + "/postgres", "-D", data, "-k", folder, "-c", "listen_addresses=", "-c", "fsync=off",
                   "-c", "jit=off"]
    else:
        # In a common folder, each server would remove the temporary tables of all others when it starts.
        command = ["mariadbd", "--no-defaults", "--skip-networking", f"--datadir={data}", f"--socket={folder}/socket",
                   f"--tmpdir={folder}"]
    command += DEFAULTS[database]
    servers = []
    # The kernel ends a server together with the thread that has started it, so this thread must live as long as the
    # tests.
    started = threading.Event()

    def watch():
        servers.append(subprocess.Popen(as_user(command), cwd="/", stdout=subprocess.DEVNULL,
                                        stderr=subprocess.DEVNULL))
        started.set()
        threading.Event().wait()

    threading.Thread(target=watch, daemon=True).start()
    started.wait()

    def end():
        servers[0].kill()
        servers[0].wait()
        shutil.rmtree(folder, ignore_errors=True)

    atexit.register(end)
    return folder


def source(wanted, folder, name):
    """Returns the data source for a program that runs in this folder, and the prefix for the names of its tables."""
    global count
    if wanted == "file":
        return "", ""
    if wanted == "sqlite":
        return f"Driver=SQLite3\nDatabase={folder}/test.db\n", "[odb]test;"
    database = SERVERS.get(wanted, wanted)
    with locks[database]:
        if database not in folders:
            folders[database] = start(database)
        count += 1
        name = name or f"test{count}"
    server = folders[database]
    if database == "postgresql":
        create = [postgresql[0] + "/createdb", "-h", server, "-U", "tester", name]
        lines = f"Driver=PostgreSQL Unicode\nServername={server}\nDatabase={name}\nUsername=tester\n"
    else:
        # If a program gives no user name, the library uses the login name: the user '' accepts all of them.
        create = ["mariadb", "--no-defaults", f"--socket={server}/socket", "-u", "root", "-e",
                  f"create user if not exists ''@localhost; grant all on *.* to ''@localhost; create database {name}"]
        lines = f"Driver=MariaDB Unicode\nSOCKET={server}/socket\nDATABASE={name}\nUID=root\n"
    tables = f"[{wanted}]test;" if wanted in ("ado", "db2", "oci") else "[odb]test;"
    if wanted == "mysql":
        tables = f"[mysql]{server}/socket;{name};"
    if wanted == "oci":
        lines += "INITSTMT=SET sql_mode=ORACLE\n"
    for _ in range(300):
        if subprocess.run(list(map(str, create)), capture_output=True).returncode == 0:
            return lines, tables
        time.sleep(0.1)
    raise RuntimeError(f"{database} doesn't start")


def settings(database, folder, name=None):
    file = pathlib.Path(folder) / "odbc.ini"
    lines, tables = source(database, folder, name)
    file.write_text("[test]\n" + lines)
    return {"ODBCINI": str(file), "TEST_TABLES": tables}
