# Shows a program that is killed as soon as the user has typed a name.
export VLTSSH="$PWD/ssh" QT_QPA_PLATFORM=offscreen VLTUSER="${STEPS:-steps}"
rm -f box.png
echo Miller | "$VLT_BUILD/vltwin" "ssh://me@here/$PWD/asks" 2>&1 | grep -v '^$'
[ ! -e box.png ] || echo "and a box"
