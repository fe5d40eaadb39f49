# Shows busy.bas as a program of another machine, and breaks the connection while it runs.
export VLTSSH="$VLT_ROOT/tests/without_ssh" VLTTERM=window QT_QPA_PLATFORM=offscreen
"$VLT_BUILD/vltwin" "ssh://me@here/$PWD/busy.bas" >/dev/null 2>&1 &
until [ -e held ]; do sleep 0.05; done
sleep 0.3
kill -9 $!
