# A request with a pause in the middle
exec 3<>"/dev/tcp/localhost/$PORT"
printf 'GET /prices/N' >&3
sleep 1
printf 'UT HTTP/1.1\r\nConnection: close\r\n\r\n' >&3
tail -n 1 <&3
echo
# The body of a request isn't another request.
exec 3<>"/dev/tcp/localhost/$PORT"
printf 'GET /prices/NUT HTTP/1.1\r\nContent-Length: 30\r\n\r\n' >&3
sleep 1
printf 'GET /prices/BOLT HTTP/1.1\r\n\r\n' >&3
tail -n 1 <&3
echo
