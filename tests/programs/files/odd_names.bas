! Untrusted file names: each name that a folder lists leads back to its file, never to another file, device or library.
SHELL WAIT "mkdir in out; cd in; echo out >../out/wages; echo out >../wages"
SHELL WAIT "cd in; for N in '..\wages' '\wages' 'w*' 'c:wages' 'wages ' '[dll:libc.so.6;abort]' '[tcp];0' '*pdf*;FILE=x' '*memory*' 'M'$(printf '\303\274')'\x' COM1 LPT1 _bitmap_ T0 'Šimek' ""$(printf '\360\237\230\212')"" ""$(printf 'a\012b\033zz')"" $(printf '\357\201\234'); do echo in >""$N""; done"
SHELL WAIT "echo other >in/w_; echo other >in/wages; cp -r in in2"
FOR I=1 TO 2
IF I=1 THEN F$="in"; P$="in/" ELSE CHDIR "in2"; F$="."; P$=""
OPEN (1)F$
WHILE 1
  READ (1,END=*BREAK)N$
  IF N$="." OR N$=".." THEN CONTINUE
  OPEN (2)P$+N$; READ (2)A$; CLOSE (2); IF A$="in" THEN COUNT=COUNT+1; ERASE P$+N$
WEND
CLOSE (1)
PRINT COUNT
NEXT I
! =>  18
! =>  36
! A folder with a strange name can be opened, too.
SHELL WAIT "mkdir -p '../sent/..\in'; echo own >'../sent/..\in/wages'"
CHDIR "../sent"; OPEN (1)"."; FOR I=1 TO 3; READ (1)F$; NEXT I; CLOSE (1)
CHDIR F$; OPEN (1)"wages"; READ (1)A$; PRINT A$             ! => own
