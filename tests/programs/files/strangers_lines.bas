! Control characters in untrusted text don't change what is printed after it.
FOR I=1 TO 8
READ_DATA T$
SERIAL "orders"; OPEN LOCK (1)"orders"
PRINT (1)"Miller"+T$; PRINT (1)DIM(100,"b")+"."; CLOSE (1)
OPEN (1)"orders"; READ RECORD (1)A$; READ RECORD (1)A$; CLOSE (1); ERASE "orders"
GOOD=GOOD+(A$=DIM(100,"b")+".")
NEXT I
PRINT GOOD                                                  ! =>  8
DATA $1B$,$1B42$,$1B02$,$1B4032$,$1B6D6E$,$1B6D6E08FF$,$1B6D780100007FFF$,$1B424D$

! A list continues after a name that contains 'AB', which would cancel it; the program itself may use 'AB'.
OPEN (1)"*pdf*;FILE=list.pdf"
FOR I=1 TO 3; PRINT (1)"Invoice",I,$1B4142$,$1B6D780100007FFF$; NEXT I
CLOSE (1)
SHELL WAIT "pdftotext list.pdf - | grep -c Invoice >count"
OPEN (1)"count"; READ (1)N; PRINT N; CLOSE (1)              ! =>  3
OPEN (1)"*pdf*;FILE=none.pdf"; PRINT (1)"Invoice"; PRINT (1)'AB'; PRINT (1)"more"; CLOSE (1)
SHELL WAIT "pdftotext none.pdf - | grep -c more >count"
OPEN (1)"count"; READ (1)N; PRINT N                         ! =>  0
