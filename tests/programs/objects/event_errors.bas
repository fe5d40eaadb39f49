! Errors in an event's method don't change the program's own last error.
DEF CLASS "Opens"
METHOD Opened(F$,C) SEEN FOR EVENT "FileOpen"
END_DEF
S=NEW("*system"); L=NEW("Opens"); ON EVENT FROM S PROCESS L
SERIAL "file"; ENABLE EVENT OPEN
SETERR BAD
X=1/0
BAD: E=ERROR_LINE; R=RET
OPEN (1)"file"
PRINT ERR,ERROR_LINE=E,RET=R ! =>  40 1 1
END
SEEN: ENTER F$,C
OPEN (2,ERR=*NEXT)"none"
EXIT
