#!/usr/bin/env bash
# Installs the Debian packages that are missing, configures, and builds: tools/build.sh FOLDER TARGET...
# The folder is build/, or build/debug or build/sanitize for what they are named for.
# On a machine that is ready and a tree without changes this takes a few milliseconds.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
build=$1
targets=("${@:2}")
packages=(g++ cmake ninja-build ccache mold zlib1g-dev libssl-dev libexpat1-dev libsystemd-dev
  unixodbc-dev libmariadb-dev libgtest-dev python3 tmux
  pkg-config libcairo2-dev libcups2-dev libhpdf-dev fonts-liberation)  # these five: firms print
# Whoever only runs programs in a shell never installs a window system, nor what reads pictures, nor the
# tests' peers and databases.
case " ${targets[*]} " in *" all "* | *" vltui "*) packages+=(qt6-base-dev qt6-tools-dev libgdk-pixbuf-2.0-0) ;; esac
case " ${targets[*]} " in *" all "*)
  packages+=(openssl curl libsqliteodbc odbc-mariadb mariadb-server-core mariadb-client-core odbc-postgresql libxml2)
  packages+=(qpdf poppler-utils cups-daemon)  # tests look at PDF files, and print
  packages+=(openssh-server)                  # and show programs of another machine
  packages+=(dbus-daemon python3-dbus python3-gi python3-dbusmock python3-openpyxl) ;;  # and use components
esac

mkdir -p "$build"
exec 9>"$build/lock"
flock 9  # two builds in one folder would spoil each other's files

log=$(mktemp)
trap 'rm -f "$log"' EXIT
# What it says is shown when it fails. Meanwhile a person sees how far it is.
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

# Installed, PostgreSQL makes and starts a server of its own. The tests need only its programs.
unpack_postgresql() {
  local folder=$(mktemp -d) package
  (cd "$folder" && apt-get download -qq postgresql-15 postgresql-client-15) || return
  for package in "$folder"/*.deb; do dpkg -x "$package" "$root/build/postgresql" || return; done
  rm -r "$folder"
}

# Those that were there once need not be looked for again.
known=$(cat "$build/packages" 2>/dev/null || true)
if [ ! -f "$build/build.ninja" ] || [[ " $known " != *" ${packages[*]} "* ]]; then
  missing=()
  for package in "${packages[@]}" libxxhash-dev; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing: ${missing[*]}" >&2
    as_root=$([ "$(id -u)" = 0 ] || echo sudo)
    $as_root apt-get update -qq >&2 9>&-
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >&2 9>&-
  fi
  if [[ " ${packages[*]} " = *" odbc-postgresql "* && ! -d /usr/lib/postgresql && ! -d $root/build/postgresql ]]; then
    unpack_postgresql >&2 9>&- || echo "Without PostgreSQL: its packages could not be had" >&2
  fi
  case $build in
    */debug) type=Debug ;;
    */sanitize) type=Sanitize ;;
    *) type=Release ;;
  esac
  quietly cmake -S "$root" -B "$build" -G Ninja -DCMAKE_BUILD_TYPE=$type
  echo "${packages[*]}" >"$build/packages"
fi

# On a machine that is busy already it starts fewer compilers.
quietly ninja -C "$build" -l "$(($(nproc) * 2))" "${targets[@]}"
