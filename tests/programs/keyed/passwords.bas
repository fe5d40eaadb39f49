! PASSWORD: setting it needs an empty file in exclusive use, and OPEN asks for it.
! input:
! input: twelve charm
! input: twelve chars
! input: twelve chars
! input:
! input: twelve charm
! input: twelve chars
! input: twelve chars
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
PASSWORD (1)"twelve chars"
WRITE (1,KEY="A")"x"; CLOSE (1)
PRINT L$
! => shared 13, full 13, no key of the installation 1
! The question is repeated until the password is correct, and isn't asked again after that. An empty answer gives up.
OPEN (1,ERR=ASKED)N$
ASKED: PRINT "error",ERR                         ! => Password for P0: error 53
OPEN (1)N$; READ (1,KEY="A")R$; PRINT R$         ! => Password for P0: Password for P0: x
CLOSE (1); OPEN (1)N$; PRINT "remembered"        ! => remembered
SET_PARAM 'PQ'=0; CLOSE (1); OPEN (1)N$; PRINT "asked"  ! => Password for P0: asked
CLOSE (1); SET_PARAM 'PQ'=100
NEXT F
! => shared 13, full 13, no key of the installation 1
! => Password for P1: error 53
! => Password for P1: Password for P1: x
! => remembered
! => Password for P1: asked
