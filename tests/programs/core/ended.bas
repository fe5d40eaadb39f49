! The log names the line at which a program was terminated.
SHELL WAIT "VLTINI=$PWD/log.ini timeout -s TERM .5 $VLT_BUILD/vltwin loop; grep -c 'loop:[123]0] External task terminate received' log" ! => 1
