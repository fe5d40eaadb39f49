! terminals: window remote
! Autocomplete: a field suggests earlier entries and saves new ones.
! user: click 4,2
! user: type Baker
! user: key Tab
! user: click 4,2
! user: key Ctrl+A
! user: type ad
! user: key Down
! user: key Down
! user: key Enter
! user: key Tab
! user: click 4,5
! user: type hidden
! user: key Tab
KEYED "names",[1:1:20:"C"],0,-100
OPEN (1)"names"; WRITE (1)"Abel","20200101"; WRITE (1)"Adams","20200101"; WRITE (1)"Adler","20200101"; CLOSE (1)
A$="[AutoComplete]DATAFILE=names;READONLY=NO"
MULTI_LINE 10,@(2,2,20,1),ATTR=A$
MULTI_LINE 11,@(2,5,20,1),ATTR=A$,OPT="$"
FOR I=1 TO 3
OBTAIN @(0,20),K$; V=CTL
MULTI_LINE READ V,A$; PRINT V," ",A$
NEXT
! =>  10 Baker
! =>  10 Adler
! =>  11 hidden
OPEN (1)"names"
NEXT_NAME:
READ (1,END=DONE)A$,D$; PRINT A$,D$>"20200101"
GOTO NEXT_NAME
DONE:
! => Abel 0
! => Adams 0
! => Adler 1
! => Baker 1
