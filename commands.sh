V=build/vltwin
rm -f out; NOTIFY_SOCKET=$PWD/none $V -s orders service.bas 2>errors &
until grep -q ready out; do sleep .02; done; sleep .2
kill $!; wait $!; echo $?; cat errors