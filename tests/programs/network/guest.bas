! terminals: guest
! The user decides what a program from an untrusted machine may do on the user's machine.
! user: answer No
! user: answer No
! user: file chosen
! user: answer Once
! user: answer Always in this folder
! user: answer No
! user: answer No
! user: answer No
SETERR *PROCEED
SERIAL "[rmt]a.txt"; PRINT ERR                              ! =>  61
MULTI_MEDIA "play a.wav"; PRINT ERR                         ! =>  61
! The program could save a picture that it shows, so showing it needs the same right. Nor does it learn which files exist.
OPEN (3)"*bitmap*;WIDTH=1;LENGTH=1;DPI=60"; SAVE FILE (3) TO "scan.png"; CLOSE (3)
BUTTON 2,@(1,4,20,4)="{[rmt]scan.png}"; PRINT ERR           ! =>  12
GET_FILE WRITE F$,"","","Texts|*.txt,","txt"; SERIAL "[rmt]"+F$; PRINT F$(LEN(F$)-9)    ! => chosen.txt
SERIAL "[rmt]a.txt"; PRINT "made"                           ! => made
ERASE "[rmt]a.txt"; PRINT "erased"                          ! => erased
DIRECTORY "[rmt]sub"; SERIAL "[rmt]sub/b.txt"; PRINT "made" ! => made
SERIAL "[rmt]"+CURRENT_DIR+"x",ERR=ASKED; PRINT "made"
ASKED: PRINT "The folder beside it: ",ERR                    ! => The folder beside it:  61
CLIP_BOARD WRITE "x"; CLIP_BOARD READ A$; PRINT ERR         ! =>  61
CLIP_BOARD READ A$; PRINT ERR                               ! =>  61
SHELL "[rmt]ls",ERR=*NEXT
PRINT ERR                                                   ! =>  61
EXECUTE "[rmt]PRINT 1"; PRINT ERR                           ! =>  61
X=NEW("[rmt]list"); PRINT ERR                               ! =>  61
! The program can't choose the log file of this machine.
PRINT 'OPTION'("LogFile","chosen.log"),; TRACE PRINT "x"; WAIT .1; OPEN (1)"chosen.log"; PRINT ERR ! =>  12
! The program can't use the debugger here, or choose the files in which fields store earlier entries.
PRINT 'OPTION'("DebugWindow","watch add SYSTEM(""echo >chosen.sh"")"),; WAIT .3; OPEN (1)"chosen.sh"; PRINT ERR ! =>  12
MULTI_LINE 1,@(1,1,20,1); M=1; M'AutoComplete$="DATAFILE=/etc/names"; PRINT ERR ! =>  61
BUTTON 2,@(1,4,20,4)="{[rmt]scan.png}"; PRINT "allowed"     ! => allowed
