! What keys consist of, and which records a file refuses.
KEYED "A",4,0,20; OPEN (1)"A"
WRITE (1,KEY="A")"old"
WRITE (1,KEY="A",DOM=STAYS)"new"
STAYS: READ (1,KEY="A")R$; PRINT R$              ! => old
WRITE (1,KEY="A")"new"; READ (1,KEY="A")R$; PRINT R$  ! => new
WRITE (1,ERR=NOLOCK)"x"
NOLOCK: PRINT ERR                                ! =>  13
EXTRACT (1,KEY="A")R$; WRITE (1)"held"
READ (1,KEY="A")R$; PRINT R$                     ! => held
READ (1,KEY="ABCDE",ERR=LONG)R$
LONG: PRINT ERR                                  ! =>  46
CLOSE (1)

! Two segments: each part of KEY= fills one.
KEYED "B",[1:1:4]+[2:1:3],0,30; OPEN (1)"B"
WRITE (1)"AB","C"; WRITE (1)"AB","D"
READ (1,KEY="AB":"C")R$,S$; PRINT R$,S$          ! => ABC
READ (1,KEY="AB":"D":"E")R$,S$; PRINT R$,S$      ! => ABD
CLOSE (1)
! Statements that change records join the parts by the first key, others by the current one.
KEYED "B2",4,[1:1:2]+[2:1:2],0,30; OPEN (1)"B2"
WRITE (1,KEY="AB":"ignored")"x","y"; READ (1,KNO=1,KEY="x":"y")R$
WRITE (1,KEY="CD":"ignored")"z","a"; PRINT HEX(KEL(1,KNO=0))  ! => 4344
READ (1,KNO=1,KEY="x":"y")R$; REMOVE (1,KEY="CD":"ignored"); PRINT KEL(1,KNO=0)  ! => AB
CLOSE (1)

! Spaces exclude a record from key 1, and a descending key has the reverse order.
KEYED "C",4,[1:1:3:"N:20"],[1:1:3:"D"],0,50; OPEN (1)"C"
WRITE (1,KEY="1")"AB"; WRITE (1,KEY="2")"   "; WRITE (1,KEY="3")"AC"; WRITE (1,KEY="4")"AB"
CLOSE (1); OPEN (1)"C"
LOOP1: READ (1,KNO=1,END=NEXT1)R$; PRINT R$,KEC(1,KNO=0)," ",; GOTO LOOP1
NEXT1: PRINT "."                                 ! => AB1 AB4 AC3 .
CLOSE (1); OPEN (1)"C"
LOOP2: READ (1,KNO=2,END=NEXT2)R$; PRINT R$,KEC(1,KNO=0)," ",; GOTO LOOP2
NEXT2: PRINT "."                                 ! => AC3 AB1 AB4    2 .
READ (1,KEY="2",KNO=0)R$; PRINT "[",R$,"]"       ! => [   ]
CLOSE (1)

! Numbers that the file assigns
KEYED "D",[1:1:3:"+"],0,50; OPEN (1)"D"
FOR I=1 TO 3; WRITE (1)"000"; NEXT I
PRINT KEF(1),KEL(1)                              ! => 001003
WRITE (1)"999"
WRITE (1,END=FULL)"000"; PRINT "not reached"
FULL: PRINT KEL(1)                               ! => 999
CLOSE (1)

! A unique key: a refused record leaves nothing in the file.
KEYED "E",4,[1:1:3:"U"],0,50; OPEN (1)"E"
WRITE (1,KEY="1")"ABC"
WRITE (1,KEY="2",DOM=TWICE)"ABC"; PRINT "not reached"
TWICE: WRITE (1,KEY="1")"ABC"; WRITE (1,KEY="2")"ABD"
WRITE (1,KEY="2",ERR=AGAIN)"ABC"; PRINT "not reached"
AGAIN: PRINT ERR,KEL(1),RNO(1,KEY="2")           ! =>  112 2
READ (1,KEY="2")R$; PRINT R$                     ! => ABD
CLOSE (1)

! Fields that contain their own length
KEYED "F",[2:1:2],0,50,SEP=*; OPEN (1)"F"
WRITE (1)281474976710650+7,"AB"
READ (1,KEY="AB")N,R$; PRINT R$                  ! => AB
CLOSE (1)

! The key of a record that was read finds this record again, although the key ignores case and is descending.
KEYED "K",4,[1:1:6:"LD"],0,60; OPEN (1)"K"; WRITE (1,KEY="1")"Item 1"
K$=KEF(1,KNO=1); READ (1,KNO=1,KEY=K$)R$; PRINT R$,"/",K$  ! => Item 1/item 1
CLOSE (1)
