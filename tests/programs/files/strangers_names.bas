! Programs also get names of received files from shell commands. Each statement refuses a name that would have another
! meaning, such as a device, and does nothing. All other names lead to their files.
SHELL WAIT "./receive"; HERE$=CURRENT_DIR+"/"; SETERR *PROCEED
FOR I=1 TO 3
OPENED=0,REFUSED=0; OPEN (1)HERE$+"names"+STR(I); IF I=1 THEN CHDIR "in"
WHILE 1
  READ RECORD (1,END=*BREAK)F$
  GOSUB LOOK; IF A$="sent" THEN OPENED=OPENED+1; CONTINUE
  RENAME F$ TO "gone"; E$+=" "+STR(ERR); ERASE F$; E$+=" "+STR(ERR); CALL F$; E$+=" "+STR(ERR)
  IF E$="13 13 13 13" THEN REFUSED=REFUSED+1 ELSE PRINT F$+": "+E$
WEND
CLOSE (1); CHDIR HERE$; PRINT OPENED,REFUSED
NEXT I
! =>  3 12
! =>  3 6
! =>  3 6
OPEN (1)"names4"; CHDIR "cut"; REFUSED=0
WHILE 1
  READ (1,END=*BREAK)F$; F$=STRIP(F$); GOSUB LOOK; REFUSED=REFUSED+(E$="13")
  F$=PAD(F$,60); GOSUB LOOK; REFUSED=REFUSED+(E$="13")
WEND
CLOSE (1); CHDIR HERE$; PRINT REFUSED                       ! =>  8
SHELL WAIT "cat wages in/x.txt in/x_txt | grep -c own >count; ls | grep -c 'ran\|gone' >>count"
OPEN (1)"count"; READ (1)A; READ (1)B; PRINT A,B            ! =>  3 0
! A received file with the name of a system file must not make programs empty or create that file.
SHELL WAIT "cd cut; echo sent >'*sent'"; CHDIR "cut"
SERIAL "*sent",ERR=*NEXT; PRINT "made"
REFILE "*sent",ERR=*NEXT; PRINT "emptied"
PRINT ERR                                                   ! =>  13
CHDIR HERE$
! The system's own programs are still called.
SHELL WAIT "cd in; echo 'PRINT 1.5' >own.bas; for i in '*start.up' '*winproc' '*system'; do echo sent >""$i""; done; $VLT_BUILD/vltwin own.bas" ! =>  1.5
END
LOOK: A$=""; OPEN (2,ERR=REFUSED)F$; READ (2)A$; CLOSE (2); E$="0"; RETURN
REFUSED: E$=STR(ERR); RETURN
