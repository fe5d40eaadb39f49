V=build/vltwin
mkdir unread.ini; $V -C:unread.ini 2>&1; echo $?