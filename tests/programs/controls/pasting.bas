! terminals: window remote
! Text that is pasted or typed into a single-line field can't damage a record: a line end inside becomes a space, one at
! the end is removed, and letters outside of the character set become their base letters. A tab, which separates the
! columns of a list, and Š, which separates the fields of a record, are replaced, too.
! user: paste address.txt
! user: key Enter
! user: paste letters.txt
! user: key Enter
! user: paste letters.txt
! user: key Enter
! user: type Šimek
! user: key Enter
! user: type ab
! user: key Ctrl+z
! user: type c
! user: key F4
KEYED "pf",5,0,-200; OPEN (1)"pf"
MULTI_LINE 10,@(0,0,30,1); SET_FOCUS 10
OBTAIN K$; MULTI_LINE READ 10,A$; PRINT "<"+A$+">" ! => <12 High Street Bath>
WRITE (1,KEY="1")"Miller",A$,"Bath",500; READ (1,KEY="1")N$,S$,T$,L; PRINT T$,L ! => Bath 500
MULTI_LINE REMOVE 10; VARDROP_BOX 11,@(0,0,30,4); SET_FOCUS 11
OBTAIN K$; VARDROP_BOX READ 11,A$; PRINT "<"+A$+">" ! => <Lódz, Simek>
VARDROP_BOX REMOVE 11; MULTI_LINE 12,@(0,0,30,1),OPT="U"; SET_FOCUS 12
OBTAIN K$; MULTI_LINE READ 12,A$; PRINT "<"+A$+">" ! => <LÓDZ, SIMEK>
MULTI_LINE REMOVE 12
OBTAIN @(0,20),N$; PRINT N$ ! => Simek

! Typing can be undone.
MULTI_LINE 13,@(0,0,30,1); SET_FOCUS 13
REPEAT; OBTAIN K$; UNTIL CTL=4
MULTI_LINE READ 13,A$; PRINT "<"+A$+">" ! => <c>
