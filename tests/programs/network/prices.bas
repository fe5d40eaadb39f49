! examples/prices.bas, as browsers and other clients use it.
! commas
! A line that is inserted here fails in a subroutine.
! beside: sed '/^ONE:$/a IF PATH$="/fail" THEN PRINT 1/ZERO' "$VLT_ROOT/examples/prices.bas" >service.bas; exec "$VLT_BUILD/vltwin" service.bas -ARG $PORT
U$="http://localhost:"+ENV("PORT")+"/prices"
SHELL WAIT "curl -s --retry 50 --retry-connrefused --retry-delay 1 "+U$+"; echo"
! => [{"code":"BOLT","name":"Bolt 6 x 40","price":0.35},{"code":"NUT","name":"Wing nut","price":0.12}]
SHELL WAIT "curl -s -o /dev/null -w '%{http_code}\n' "+U$+"/WOOD"              ! => 404
SHELL WAIT "curl -s -o /dev/null -w '%{http_code}\n' "+MID(U$,1,LEN(U$)-6)      ! => 404
! 1,000 requests on one connection, and 50 at once
SHELL WAIT "curl -s '"+U$+"/NUT#[1-1000]' | sed 's/}{/}\n{/g' | sort | uniq -c | sed 's/^ *//'"
! => 1000 {"code":"NUT","name":"Wing nut","price":0.12}
SHELL WAIT "seq 50 | xargs -P50 -I% curl -s "+U$+"/BOLT | sed 's/}{/}\n{/g' | sort | uniq -c | sed 's/^ *//'"
! => 50 {"code":"BOLT","name":"Bolt 6 x 40","price":0.35}
! Another program has locked an article.
OPEN (1)"prices"; EXTRACT (1,KEY="NUT")*; SHELL WAIT "curl -s "+U$+" | grep -o Wing; curl -s "+U$+"/NUT | grep -o Wing"; CLOSE (1)
! => Wing
! => Wing
SHELL WAIT "curl -s --head "+U$+"/NUT | grep -c :" ! => 2
SHELL WAIT "bash halves.sh"
! => {"code":"NUT","name":"Wing nut","price":0.12}
! => {"code":"NUT","name":"Wing nut","price":0.12}
! HTTP/1.0: a client that waits for the end of the connection gets it. All letters arrive correctly.
OPEN (1)"prices"; WRITE (1,KEY="CAFE")"CAFE","Caf"+$E9$+" \ "+$80$,2; CLOSE (1)
SHELL WAIT "curl -s -m 9 -0 --ignore-content-length "+U$+"/CAFE; echo" ! => {"code":"CAFE","name":"Caf\u00E9 \u005C \u20AC","price":2}
OPEN (1)"prices"; WRITE (1,KEY="M8 ""X")"M8 ""X","Odd",1; WRITE (1,KEY=$DC$)$DC$,"Letter",1; CLOSE (1)
SHELL WAIT "curl -s "+U$+"/M8%20%22X; echo; curl -s "+U$+"/%C3%9C; echo; curl -s "+U$+"/%C3%zz%; echo"
! => {"code":"M8 \u0022X","name":"Odd","price":1}
! => {"code":"\u00DC","name":"Letter","price":1}
! => {"error":"no such article"}
! Links with parameters work. Requests that would change data are refused, and none of these requests ends the service.
SHELL WAIT "curl -s '"+U$+"/BOLT?from=letter'; echo; curl -s -d x=1 -w '%header{allow} %{http_code}\n' "+U$
! => {"code":"BOLT","name":"Bolt 6 x 40","price":0.35}
! => {"error":"prices can only be read"}GET, HEAD 405
SHELL WAIT "printf 'HEAD /\r\n\r\n' | curl -sm 9 telnet://localhost:"+ENV("PORT")
SHELL WAIT "curl -s '"+REPLACE(U$,"prices","fail")+"#[1-300]'"
OPEN (1)"prices"; SELECT CODE$ FROM 1; REMOVE (1,KEY=CODE$); NEXT RECORD
SHELL WAIT "curl -s "+U$+"; echo"                                      ! => []
