! RENAME of a file in the older format that continues in further files: they are renamed, too.
SET_PARAM 'MB'=1
KEYED "F",8,0,-400,OPT="0"; OPEN (1)"F"
FOR I=1 TO 4000; WRITE (1,KEY=STR(I))DIM(300,"x"); NEXT I
CLOSE (1)
RENAME "F" TO "G"; OPEN (1)"G"
READ (1,KEY="4000")A$; PRINT LEN(A$)             ! =>  300
CLOSE (1)
OPEN (1)"G.001"                                  ! its name went along
CLOSE (1); SHELL WAIT "mv G H"
OPEN (1,ERR=PART)"H"
PART: PRINT ERR," ",MSG(ERR)                     ! =>  117 File not found: H.001
SHELL WAIT "mv H G"; ERASE "G"
OPEN (1,ERR=GONE)"G.001"; PRINT "still there"
GONE: PRINT ERR                                  ! =>  12
! A file that another user has created there before isn't used as a further part.
SHELL WAIT "printf '[Vltseg]' >S.001; chmod 666 S.001; ln S.001 strangers"
KEYED "S",8,0,-400,OPT="0"; SHELL WAIT "chmod 660 S"; OPEN (1)"S"
FOR I=1 TO 4000; WRITE (1,KEY=STR(I))DIM(300,"x"); NEXT I
CLOSE (1); SHELL WAIT "stat -c '%s %a' strangers >found; stat -c %a S.001 >>found"
OPEN (1)"found"; READ (1)A$; READ (1)B$; PRINT A$,",",B$  ! => 8 666,660
