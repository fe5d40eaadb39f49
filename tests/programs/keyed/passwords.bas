! The password of a file: set while it is empty and in sole use, and asked for at OPEN.
FOR F=0 TO 1
N$="P"+STR(F)
KEYED N$,4,0,-50,OPT=STR(F)
OPEN (1)N$
PASSWORD (1,ERR=SHARED)"secret"
SHARED: L$="shared "+STR(ERR)
LOCK (1)
PASSWORD (1)"twelve chars" AND DATA
WRITE (1,KEY="A")"x"
PASSWORD (1,ERR=FULL)REMOVE
FULL: L$=L$+", full "+STR(ERR)
PURGE (1)
PASSWORD (1,ERR=NOKEY)"secret" WRITE
NOKEY: L$=L$+", no key of the installation "+STR(ERR)
CLOSE (1)
OPEN (1,ERR=ASKED)N$
ASKED: L$=L$+", nobody to ask "+STR(ERR)
PRINT L$
NEXT F
! => shared 13, full 13, no key of the installation 1, nobody to ask 53
! => shared 13, full 13, no key of the installation 1, nobody to ask 53
