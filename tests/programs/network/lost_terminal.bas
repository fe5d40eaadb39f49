! A program that asks at a lost terminal ends, and the log gives the reason. With 'XC', the program gets error 86 instead,
! but only a limited number of times.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; P$=KEF(1); P$=P$(10,6)
FOR LIVES=0 TO 1
SHELL "($VLT_BUILD/vltwin asks -ARG '"+P$+"' "+STR(LIVES)+" </dev/null >/dev/null; touch ended) &"
READ (1,TIM=20)A$; REMOVE (1)
SHELL WAIT "until [ -e ended ]; do sleep .02; done; rm ended"
NEXT LIVES
SHELL WAIT "grep -c 'Exceeded TCP read error count' log"    ! => 2
SHELL WAIT "echo $(uniq -c losses)"                         ! => 11 86
