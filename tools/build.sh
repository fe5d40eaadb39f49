#!/usr/bin/env bash
# Installs the Debian packages that are missing, configures, and builds: tools/build.sh FOLDER TARGET...
# FOLDER is build/ for the release build, build/debug or build/sanitize.
# If everything is installed and built already, this takes a few milliseconds.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
build=$1
targets=("${@:2}")
packages=(g++ cmake ninja-build ccache mold zlib1g-dev libssl-dev libexpat1-dev libsystemd-dev
  unixodbc-dev libmariadb-dev libgtest-dev python3 tmux
  pkg-config libcairo2-dev libcups2-dev libhpdf-dev fonts-liberation)  # these five: for printing
# Users who only run programs in a shell don't need a window system, libraries for pictures, or the peers and databases
# of the tests.
case " ${targets[*]} " in *" all "* | *" vltui "*) packages+=(qt6-base-dev qt6-tools-dev libgdk-pixbuf-2.0-0) ;; esac
case " ${targets[*]} " in *" all "*)
  packages+=(openssl curl jq libsqliteodbc odbc-mariadb mariadb-server-core mariadb-client-core odbc-postgresql)
  packages+=(openssh-client btrfs-progs librsvg2-common)
  packages+=(qpdf poppler-utils)  # the tests read PDF files
  [ -d /run/systemd/system ] || packages+=(cups-daemon openssh-server)  # see unpack_servers
  packages+=(dbus-daemon python3-dbus python3-gi python3-dbusmock python3-openpyxl) ;;  # for tests with components
esac

mkdir -p "$build"
as_root=
[ $EUID = 0 ] || as_root=sudo
exec 9>"$build/lock"
flock 9  # two builds in the same folder would damage each other's files

log=$(mktemp)
trap 'rm -f "$log"' EXIT
# Runs a command and shows its output only if it fails. On a terminal, it shows the progress of the build.
quietly() {
  if [ -t 2 ]; then
    "$@" 2>&1 9>&- | tee "$log" | while IFS= read -r line; do
      case $line in "["*) printf '\r\e[KBuilding %s' "${line%%]*}]" >&2 ;; esac
    done || { printf '\r\e[K' >&2; cat "$log" >&2; exit 1; }
    printf '\r\e[K' >&2
  else
    "$@" >"$log" 2>&1 9>&- || { cat "$log" >&2; exit 1; }
  fi
}

# The tests need the programs of three servers. If their packages were installed, the servers would start now and with
# every boot. So the packages are only unpacked, into build/servers. Without systemd, nothing starts, and sshd needs the
# account that its package creates. So cups and ssh are installed there.
unpack_servers() {
  local names=() folder package libraries
  if [ ! -d /usr/lib/postgresql ]; then
    package=$(LC_ALL=C apt-cache depends postgresql | sed -n 's/.*Depends: \(postgresql-[0-9]*\)$/\1/p')
    names+=("$package" "${package/-/-client-}")
  fi
  [ -x /usr/sbin/sshd ] || names+=(openssh-server)
  [ -x /usr/sbin/cupsd ] || names+=(cups-daemon)
  [ ${#names[@]} -gt 0 ] || return 0
  # Libraries don't start anything, so they are installed. Their names differ between releases.
  libraries=$(LC_ALL=C apt-cache depends "${names[@]}" | sed -n 's/^ *\(Pre\)\?Depends: \(lib[^ ]*\)$/\2/p' | grep -v llvm | sort -u)
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    -o DPkg::Lock::Timeout=600 $libraries || return
  folder=$(mktemp -d)
  # Downloaded as root, in the same way as packages that are installed.
  (cd "$folder" && $as_root apt-get download -qq -o APT::Sandbox::User=root "${names[@]}") || return
  for package in "$folder"/*.deb; do dpkg -x "$package" "$root/build/servers" || return; done
  rm -rf "$folder"
}

# Packages that were found once aren't checked again.
known=$(cat "$build/packages" 2>/dev/null || true)
if [ ! -f "$build/build.ninja" ] || [[ " $known " != *" ${packages[*]} "* ]]; then
  missing=()
  for package in "${packages[@]}" libxxhash-dev; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing: ${missing[*]}" >&2
    # Another apt may be running: "install" can wait for it, "update" can't.
    for seconds in 1 5 10 20 40 80 160 0; do
      $as_root apt-get update -qq >&2 9>&- && break
      sleep $seconds
    done
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
      -o DPkg::Lock::Timeout=600 "${missing[@]}" >&2 9>&-
  fi
  if [[ " ${packages[*]} " = *" odbc-postgresql "* && ! -d $root/build/servers ]]; then
    unpack_servers >&2 9>&- || echo "Without some servers for tests: their packages could not be had" >&2
  fi
  case $build in
    */debug) type=Debug ;;
    */sanitize) type=Sanitize ;;
    *) type=Release ;;
  esac
  quietly cmake -S "$root" -B "$build" -G Ninja -DCMAKE_BUILD_TYPE=$type
  echo "${packages[*]}" >"$build/packages"
fi

quietly ninja -C "$build" "${targets[@]}"
