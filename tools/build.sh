#!/usr/bin/env bash
# Installs the Debian packages that are missing, configures once, and builds: tools/build.sh [target [folder]]
# The folder is build/, or build/debug or build/sanitize for what they are named for.
# On a machine that is ready and a tree without changes this takes a few milliseconds.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
target=${1:-all}
build=${2:-$root/build}
packages=(g++ cmake ninja-build ccache mold zlib1g-dev libssl-dev libexpat1-dev unixodbc-dev libgtest-dev python3 tmux)
# Whoever only runs programs in a shell never installs a window system, nor what reads pictures, nor the
# tests' peers and databases. PostgreSQL takes part where it is installed.
[ "$target" = vltwin ] || packages+=(qt6-base-dev libgdk-pixbuf-2.0-0 openssl libsqliteodbc odbc-mariadb
                                      mariadb-server-core mariadb-client-core)
[ "$target" = vltwin ] || packages+=(qpdf poppler-utils)  # what tests look at PDF files with
packages+=(pkg-config libcairo2-dev libcups2-dev fonts-liberation)  # firms print
[ "$target" = vltwin ] || packages+=(cups-daemon)  # tests have a print server of their own

# A tree that was made without the window system is configured again once somebody wants a window.
if [ ! -f "$build/build.ninja" ] || { [ "$target" = vltui ] && ! grep -q libvltui "$build/build.ninja"; }; then
  missing=()
  for package in "${packages[@]}" libxxhash-dev; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing: ${missing[*]}" >&2
    as_root=$([ "$(id -u)" = 0 ] || echo sudo)
    $as_root apt-get update -qq >&2
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >&2
  fi
  case $build in
    */debug) type=Debug ;;
    */sanitize) type=Sanitize ;;
    *) type=Release ;;
  esac
  cmake -S "$root" -B "$build" -G Ninja -DCMAKE_BUILD_TYPE=$type >&2
fi

log=$(mktemp)
trap 'rm -f "$log"' EXIT
# On a machine that is busy already it starts fewer compilers.
if ! ninja -C "$build" -l "$(($(nproc) * 2))" "$target" >"$log" 2>&1; then
  cat "$log" >&2
  exit 1
fi
