! A client that doesn't read delays no other client. Its data is buffered, and nothing more is read from it meanwhile.
OPEN (1)"[tcp];0;BINDTO=127.0.0.1"; A$=KEF(1); U$="[tcp]127.0.0.1;"+A$(11,POS(";"=A$(11))-1)
OPEN (2)U$; READ (1)A$; OPEN (3)U$; READ (1)A$
WRITE RECORD (2)"all"; READ RECORD (1)A$; WRITE RECORD (1)DIM(7000000,"x")
WRITE RECORD (2)"more"; WRITE RECORD (3)"one"; READ RECORD (1)A$; PRINT A$  ! => one
WRITE RECORD (1)"answer"; READ RECORD (3)A$; PRINT A$       ! => answer
A$="nothing"; READ RECORD (1,TIM=.2,ERR=*NEXT)A$
PRINT A$                                                    ! => nothing
REPEAT; READ RECORD (2)A$; N=N+LEN(A$); UNTIL N>=7000000
READ RECORD (1,TIM=20)A$; PRINT N,A$                        ! =>  7000000more
WRITE RECORD (1)DIM(7000000,"x"); REMOVE (1); N=0
READ_ON: READ RECORD (2,END=ALL)A$; N=N+LEN(A$); GOTO READ_ON
ALL: PRINT N                                                ! =>  7000000
CLOSE

! examples/prices.bas with 200 clients, of which twenty request all articles again and again
KEYED "prices",6,0,-100; OPEN (1)"prices"
FOR I=1 TO 8000; C$=STR(I:"000000"); WRITE (1,KEY=C$)C$,"Wing nut of size "+C$,I; NEXT I
CLOSE (1)
SHELL WAIT "python3 crowd.py"
! => nobody else waits for them
! => what waits takes less memory than the page says
! => who takes his answer later has all of it
! => who comes after too many is answered
