! An untrusted database server claims that a statement has more values than it has: this is an error. If a server stops
! answering, Ctrl+C ends the statement.
! databases: mysql
D$=ENV("TEST_TABLES"); P=POS(";"=D$)
OPEN (9)D$+";"; WRITE RECORD (9)"create table cust(id varchar(6) primary key)"
SHELL "echo $$ >pid; exec timeout 60 python3 server.py "+D$(8,P-8)
SHELL WAIT "until test -e port; do sleep .05; done"
OPEN (8)"port"; READ (8)PORT$; D$="[mysql]127.0.0.1:"+PORT$+D$(P)
OPEN (1)D$+"cust;KEY=id"; READ (1,KEY="A1",ERR=*NEXT)I$
PRINT MSG(-1)                    ! => The server has changed the statement's values or columns
OPEN (2)D$+";"; SETESC CTRLC
SHELL "sleep .3; touch deaf; kill -INT "+STR(SYSTEM_INFO(89))
WRITE RECORD (2)"select sleep(30)"
PRINT "not reached"
CTRLC: PRINT "left"              ! => left
SHELL WAIT "kill $(cat pid)"
