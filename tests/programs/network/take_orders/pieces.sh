exec 3<>/dev/tcp/localhost/$PORT
body='{"article":"BOLT","number":7}'
printf 'POST /orders HTTP/1.1\r\nHost: here\r\nContent-Type: application/json\r\ncontent-' >&3
sleep .1
printf 'length: %d\r\n\r\n%s' ${#body} "${body:0:9}" >&3
sleep .1
printf '%s' "${body:9}" >&3
tail -1 <&3; echo
