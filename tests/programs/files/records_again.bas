! Records that are written with another field list, read backwards, converted to another layout, and saved.
KEYED "stock",4,0,-50; OPEN (1)"stock"; NAME$="Nut"; N=12
WRITE (1,KEY="A1")NAME$,N
WRITE (1,KEY="A1",IOL=FIELDS)
READ (1,KEY="A1")A$,B; PRINT A$,B                    ! => Nut 12
NAME$=""; N=0; READ (1,KEY="A1",IOL=FIELDS); PRINT NAME$,N  ! => Nut 12
R.NAME$="Saw"; R.N=3; WRITE (1,KEY="A2",IOL=FIELDS,REC=R$)
EXTRACT (1,KEY="A2",IOL=FIELDS); PRINT NAME$,N       ! => Saw 3
NAME$="Bit"; N=7; WRITE (1,KEY="A2",IOL=FIELDS)N,NAME$
FIND (1,KEY="A2")B,A$; PRINT B,A$                    ! =>  7Bit
INSERT (1,KEY="A3",IOL=FIELDS,ERR=NONE)
NONE: PRINT ERR                                      ! =>  84
PRINT (0,IOL=FIELDS)                                 ! => Bit 7
CLOSE (1)
OPEN (1,IOL=OTHERS)"stock"; X$="own"; NAME$="clause"
WRITE (1,KEY="A4"); READ (1,KEY="A4")A$; PRINT A$    ! => own
WRITE (1,KEY="A4",IOL=FIELDS); READ (1,KEY="A4")A$; PRINT A$  ! => clause
READ (1,KEY="A4"); PRINT X$                          ! => clause
CLOSE (1)

! One step back from the first record is a valid position; only a position before that is the end.
KEYED "days",4,0,-50; INDEXED "places",0,50; OPEN (1)"days"; OPEN (2)"places"
FOR I=1 TO 4; WRITE (1,KEY=STR(I))STR(I); WRITE (2,IND=I-1)STR(I); NEXT I
READ (1,KEY="4",POSITION=-1)A$; READ (2,IND=3,POSITION=-1)B$; PRINT A$,B$,
FOR FILE=1 TO 2
  WHILE 1; READ (FILE,END=*BREAK,POSITION=-1)A$; PRINT A$,; WEND
NEXT FILE
PRINT                                                ! => 44321321
READ (1,KEY="2",POSITION=-1)A$; PRINT KEY(1),
READ (1)A$; PRINT A$                                 ! => 11
READ (1,KEY="2",POSITION=-2)A$; READ (1,END=OVER)A$; PRINT "not there"
OVER: PRINT "over"                                   ! => over
CLOSE (1); CLOSE (2)

! A field has the length in its own layout, not that of an earlier one.
DIM REC$:"NAME:C(3)"
DIM REC$:"NAME[3]:C(3)"; REC$="NutSawBit"
PRINT "[",REC$,"]",REC.NAME$[1]                      ! => [NutSawBit]Nut
DIM REC$:"NAME:C(5)"; REC$="Nut"; PRINT "[",REC.NAME$,"]"  ! => [Nut  ]
DIM REC$:IOLIST NAME$; REC.NAME$="Hammer"; PRINT REC.NAME$  ! => Hammer

! A record that is saved by its name keeps its fields, as do all variables when they are saved together.
DIM CUST$:"NAME:C(10),LIMIT:N(5)"; CUST.NAME$="Miller"; CUST.LIMIT=250; M=5
SAVE DATA "some",CUST$,M; SAVE DATA "all"; CLEAR
LOAD DATA "some"; PRINT CUST$,"|",CUST.NAME$,"|",CUST.LIMIT,M  ! => Miller      250|Miller    | 250 5
DROP DATA "some"; LOAD DATA "all"; PRINT CUST.NAME$,"|",CUST.LIMIT  ! => Miller    | 250
END

FIELDS: IOLIST NAME$,N
OTHERS: IOLIST X$
