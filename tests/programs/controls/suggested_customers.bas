! terminals: window remote
! Autocomplete with READONLY=NO saves new entries, but never changes files that contain records of a program.
! user: click 4,1
! user: type Baker
! user: key Tab
! user: click 4,1
! user: key Ctrl+A
! user: type Newman
! user: key Tab
! user: click 4,2
! user: type ba
! user: key Down
! user: key Enter
! user: key Tab
! user: click 4,3
! user: type ba
! user: key Down
! user: key Enter
! user: key Tab
! user: click 4,4
! user: type a
! user: key Tab
! user: click 4,5
! user: type ad
! user: key Down
! user: key Tab
! user: click 4,6
! user: type the
! user: key Down
! user: key Enter
! user: key Tab
! user: click 4,7
! user: type o
! user: key Tab
! user: click 4,8
! user: type Screws
! user: key Tab
! user: click 4,9
! user: type first
! user: key Ctrl+Enter
! user: type second
! user: click 4,1
KEYED "customers",[1:1:20:"C"],0,-100
OPEN (1)"customers"; WRITE (1)"Adams","20200101",300; WRITE (1)"Baker","Mill Lane 7",800; CLOSE (1)
KEYED "numbered",[1:1:6],["NAME":2:1:20:"C"],0,-100
OPEN (1)"numbered"; WRITE (1)"C00001","Baker","20200101"; CLOSE (1)
KEYED "typed",[1:1:20:"C"],0,-100
OPEN (1)"typed"; WRITE (1)"Adams","20200101"
WRITE (1)"The Old Mill of Little Bedford","20200101"; WRITE (1)"Screws"; CLOSE (1)
! Records of a fixed length; the expired entry is found by its second key.
KEYED "old",[1:1:20:"C"],["TEXT":1:1:10:"C"],0,60,OPT="0"
OPEN (1)"old"; WRITE (1)"Oats","20200101"; WRITE (1)"Oil",DTE(0:"%Yl%Mz%Dz"); CLOSE (1)
SHELL WAIT "cat customers numbered >before"
KEEPS$="READONLY=NO;AUTOPURGE=YES;EXPIRED=30;DATAFILE="
MULTI_LINE 11,@(2,1,40,1),ATTR="[AutoComplete]"+KEEPS$+"customers"
MULTI_LINE 12,@(2,2,40,1),ATTR="[AutoComplete]"+KEEPS$+"numbered;KNO=1"
MULTI_LINE 13,@(2,3,40,1),ATTR="[AutoComplete]"+KEEPS$+"numbered;KNO=NAME;FIELD=2"
MULTI_LINE 14,@(2,4,40,1),ATTR="[AutoComplete]"+KEEPS$+"customers"
MULTI_LINE 15,@(2,5,40,1),ATTR="[AutoComplete]READONLY=NO;DATAFILE=typed"
MULTI_LINE 16,@(2,6,40,1),ATTR="[AutoComplete]READONLY=NO;DATAFILE=typed"
MULTI_LINE 17,@(2,7,40,1),ATTR="[AutoComplete]KNO=1;"+KEEPS$+"old"
MULTI_LINE 18,@(2,8,40,1),ATTR="[AutoComplete]READONLY=NO;DATAFILE=typed"
MULTI_LINE 19,@(2,9,40,2),ATTR="[AutoComplete]READONLY=NO;DATAFILE=typed"
FOR I=1 TO 10
OBTAIN @(0,20),K$; V=CTL
MULTI_LINE READ V,A$; PRINT V," ",REPLACE(A$,SEP,"/")
NEXT
! =>  11 Baker
! =>  11 Newman
! =>  12 Baker
! =>  13 Baker
! =>  14 a
! =>  15 Adams
! =>  16 The Old Mill of Little Bedford
! =>  17 o
! =>  18 Screws
! =>  19 first/second
SHELL WAIT "cat customers numbered | cmp - before >differs"
OPEN (1)"differs"; READ (1,END=UNCHANGED)A$; PRINT A$
UNCHANGED:
CLOSE (1)
SELECT A$,D$ FROM "typed"; PRINT A$," ",D$>"20200101"; NEXT RECORD
SELECT A$,D$ FROM "old"; PRINT A$," ",D$>"20200101"; NEXT RECORD
! => Adams  1
! => Screws  1
! => The Old Mill of Little Bedford  1
! => o  1
! => Oil  1
