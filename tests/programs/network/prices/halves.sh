# A request with a pause in it.
exec 3<>"/dev/tcp/localhost/$PORT"
printf 'GET /prices/N' >&3
sleep 1
printf 'UT HTTP/1.1\r\nConnection: close\r\n\r\n' >&3
tail -n 1 <&3
echo
