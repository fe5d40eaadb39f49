! terminals: window remote
! File names with letters outside of the character set lead back to their files: in dialogs, when programs move the files,
! and in shell commands. The ü here consists of two characters.
! user: file Müller/a.txt
! user: file Müller/b.txt
GET_FILE READ A$,"","Which?"; OPEN (1)A$; READ (1)X$; PRINT X$  ! => gefunden
GET_FILE WRITE B$,"","As?"; SERIAL B$; OPEN (2)B$
SET_PARAM 'DD'; SHELL WAIT "cat '"+PATH(1)+"'"                  ! => gefunden
SHELL WAIT "ls Mu*er"
! => Muller:
! => a.txt
! =>
! => Müller:
! => a.txt
! => b.txt
CLOSE (1); CLOSE (2)

DIRECTORY "done"; OPEN (1)"in"; READ (1)A$; READ (1)A$
WHILE 1
READ (1,END=*BREAK)A$; RENAME "in/"+A$ TO "done/"+A$
WEND
SHELL WAIT "cd done; LC_ALL=C ls -N"
! => Müller
! => ?ód?, 5 € ü
! => „Spaß“
! => ?
! The bytes of a letter may arrive separately.
SHELL WAIT "printf 'gr\303'; sleep .2; printf '\274n\n'"        ! => grün
