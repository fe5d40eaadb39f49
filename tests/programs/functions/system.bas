! args: -ARG one two
! What programs learn of the system that they run on.
PRINT ARG_COUNT,ARG(1),"/",ARG(2) ! =>  2one/two
PRINT ARG(3,ERR=S1)
S1: PRINT ERR,CURRENT_PRECISION ! =>  41 2
PRINT HEX(SEP+QUOTE_MARK+ESC+'RED'+'BACKGROUND') ! => 8A221B1B46311B424B
PRINT SYSTEM_INFO("COMPILED_OSVER"),SYSTEM_INFO("compiled_cpux"),SYSTEM_INFO("x",5) ! => 600x86 5
FLOATING
PRINT SYSTEM_INFO(14) ! => -1
PRECISION 2
PRINT ENV("VLT_NOT_SET")="",ENV("VLT_NOT_SET",ERR=S2)
S2: PRINT ERR ! =>  1 11
PRINT SYSTEM("exit 3") ! =>  0
PRINT REPLACE(DIR(""),PATH_MARK,"/")=CURRENT_DIR+"/" ! =>  1
PRINT DIR("Q",ERR=S3)
S3: PRINT ERR ! =>  17
SET_CHANNEL FILE_MAGIC("A","B")
PRINT FILE_MAGIC(-1),FILE_MAGIC(1) ! => [VltB

! Libraries of machine code, and memory
PRINT LIBRARY("libc","abs",-5) ! =>  5
H=LIBRARY(ADD "libc.so.6")
B$="12 apples"
PRINT LIBRARY(H,"atoi",B$),LIBRARY(*LIBRARY(FIND H,"atoi"),"7") ! =>  12 7
PRINT MEM(MEM(B$),5),MEM(MEM(B$)) ! => 12 ap 49
PRINT MEM(8,ERR=S4)
S4: PRINT ERR ! =>  41
PRINT LIBRARY("no such library","x",ERR=S5)
S5: PRINT ERR,MSG(-1)<>"" ! =>  15 1

DEF USER_ID="JOE" LOCK
PRINT USER_ID ! => JOE
DEF USER_ID="ANN",ERR=S6
S6: PRINT ERR,MSG(-1) ! =>  15Setting user id failed (err/ret=0/0)
DEF CTL=4
PRINT CTL ! =>  4
