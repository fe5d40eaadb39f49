! RECORD_SIZE=: any file as records of a fixed length.
SETERR *PROCEED
SERIAL "F"; OPEN LOCK (1)"F"
FOR I=1 TO 100; PRINT (1)"abcdefghij",; NEXT I
CLOSE (1)
OPEN (1,RECORD_SIZE=300)"F"
FOR I=1 TO 5; READ RECORD (1,END=*BREAK)A$; PRINT LEN(A$),; NEXT I
PRINT                                ! =>  300 300 300 100
CLOSE (1); OPEN LOCK (1,RECORD_SIZE=1)"F"
READ RECORD (1,SIZ=10,IND=5)A$; PRINT A$,IND(1)  ! => fghijabcde 15
PRINT (1)"XY",; READ RECORD (1,SIZ=3,IND=14)A$; PRINT A$  ! => eXY
CLOSE (1); OPEN LOCK (1,RECORD_SIZE=4)"F"
WRITE (1)"123456789"; PRINT IND(1)   ! =>  2
WRITE (1)"1"; READ RECORD (1,IND=2)A$; PRINT HEX(A$)  ! => 398A318A
PRINT (1)"refused"; PRINT ERR        ! =>  1
PURGE (1); WRITE (1)"a"; READ RECORD (1,IND=0)A$; PRINT HEX(A$)  ! => 618A0000

! A record number beyond the maximum file size is an error.
WRITE RECORD (1,IND=2^62)"x"; PRINT ERR; READ RECORD (1,IND=0)A$; PRINT HEX(A$)  ! =>  41
! => 618A0000
READ RECORD (1,IND=2^62)A$; PRINT ERR  ! =>  41
CLOSE (1)

! A device that never ends returns as many bytes as requested, or exceeds the program's memory.
OPEN (1,RECORD_SIZE=10)"/dev/zero"; READ RECORD (1)A$; PRINT LEN(A$)  ! =>  10
READ RECORD (1,SIZ=2000000000)A$; PRINT ERR; CLOSE (1)  ! =>  31
OPEN (1)"/dev/zero"; READ RECORD (1)A$; PRINT ERR; CLOSE (1)  ! =>  31
SHELL WAIT "truncate -s 5G F"; OPEN (1)"F"; READ (1)A$; PRINT ERR  ! =>  31
