! A statement that fails and is retried gets the same record, and writes and removes nothing twice.
DIM F$[6],V[0]
KEYED "k1",[1:1:1],0,-20; KEYED "k2",[1:1:1],0,-200,OPT="1"; KEYED "down",[1:1:1:"D"],0,20
INDEXED "i",0,9; SERIAL "s"
F$[1]="k1"; F$[2]="k2"; F$[3]="down"; F$[4]="i"; F$[5]="s"; F$[6]="*memory*"
FOR K=1 TO 5; OPEN LOCK (1)F$[K]; FOR I=1 TO 5; WRITE (1)STR(I); NEXT I; CLOSE (1); NEXT K

! The trigger program fails after each of the reads.
SETERR AGAIN
FOR K=1 TO 5
WANTED$="12345"; IF F$[K]="down" THEN WANTED$="54321"
FOR AT=0 TO 5
FOR WAY=1 TO 2
OPEN (1)F$[K]; SET_CHANNEL (1)PROGRAM "says_no"; %READS=0; %AT=AT; L$=""
IF WAY=1 THEN GOSUB SELECTS ELSE GOSUB READS
CLOSE (1); IF L$<>WANTED$ THEN PRINT F$[K],AT,WAY,L$
NEXT WAY
NEXT AT
NEXT K
PRINT TRIES ! =>  50
OPEN (1)"s"; SET_CHANNEL (1)PROGRAM "supplies"; L$=""
FOR I=1 TO 4; %BAD=I=3; READ (1)A$,V[%BAD]; L$=L$+A$; NEXT I
CLOSE (1); PRINT L$ ! => 1234

! A field fails. Functions that use the channel in the statement see the same position in the retry.
FOR K=1 TO 3
OPEN (1)F$[K]; L$=""
FOR I=1 TO 5; %BAD=I=3; READ (1,KEY=KEY(1))A$,V[%BAD]; L$=L$+A$; NEXT I
FOR I=1 TO 4; %BAD=I=3; READ (1,KEY=KEP(1))A$,V[%BAD]; L$=L$+A$; NEXT I
FOR I=1 TO 4; %BAD=I=3; EXTRACT (1)A$,V[%BAD]; %BAD=I=2; READ (1)A$,V[%BAD]; L$=L$+A$; NEXT I
CLOSE (1); PRINT L$
NEXT K
! => 1234543212345
! => 1234543212345
! => 5432123454321
OPEN (1)"i"; L$=""
FOR I=1 TO 2; %BAD=I=2; READ (1,IND=IND(1)+1)A$,V[%BAD]; L$=L$+A$; NEXT I
CLOSE (1); PRINT L$ ! => 24

! The program reads another record before it retries, also if the statement has read nothing yet.
OPEN (1)"k1"; OPEN (2)"i"; HOW=4; L$=""
READ (1,KEY="2")A$; %BAD=1; READ (1,KNO=V[%BAD])A$; L$=L$+A$
%BAD=1; SELECT A$ FROM 1 END MID("4",V[%BAD]+1); L$=L$+A$; NEXT RECORD
READ (2,IND=1)A$; %BAD=1; WRITE (2)"new",V[%BAD]; READ (2,IND=2)A$; READ (2,IND=4)B$
PRINT L$,A$,B$ ! => 34new5
! A record that was locked is returned again until it is unlocked, and not after that.
HOW=0; EXTRACT (1,KEY="2")A$; %BAD=1; WRITE (1,DOM=*NEXT)A$,V[%BAD]
READ (1)A$; PRINT A$; CLOSE (1); WRITE (2,IND=2)"3"; CLOSE (2) ! => 3

! The same holds for functions, called programs and methods; a program that continues elsewhere skips the record.
DEF CLASS "Reader"
METHOD Next$() NEXTS
METHOD Plain$() PLAIN
METHOD Tick() TICK FOR EVENT "Timeout"
END_DEF
H=NEW("Reader")
FOR WAY=1 TO 8
OPEN (1)"s"; L$=""
FOR I=1 TO 5
%BAD=I=3
SWITCH WAY
CASE 1; L$=L$+MID(READ_RECORD(1),1,1)+MID("x",1,V[%BAD]); BREAK
CASE 2; CALL "reads",L$; BREAK
CASE 3; L$=L$+H'Next$(); BREAK
CASE 4; L$=L$+FNR$(1); BREAK
CASE 5; READ (1,ERR=*RETRY)A$,V[FNB(1)]; L$=L$+A$; BREAK
CASE 6; READ (1,ERR=SKIPPED,END=SKIPPED)A$,V[%BAD]; L$=L$+A$; BREAK
CASE 7; EXECUTE "READ (1)A$,V[%BAD]"; L$=L$+A$; BREAK
CASE 8; SETERR "mends"; READ (1)A$,V[%BAD]; L$=L$+A$; SETERR AGAIN; BREAK
END_SWITCH
SKIPPED: NEXT I
CLOSE (1); PRINT L$
NEXT WAY
! => 12345
! => 12345
! => 12345
! => 12345
! => 12345
! => 1245
! => 12345
! => 12345

! A text file that becomes a binary file at the first read begins again, too.
SET_PARAM 'TB'
FOR WAY=1 TO 2
OPEN (1)"s"; %READS=0; %AT=WAY=1; %BAD=WAY=2; OPENS=1; SET_CHANNEL (1)PROGRAM "says_no"
READ (1,SIZ=1)A$,V[%BAD]; READ RECORD (1,SIZ=1)B$; PRINT A$,HEX(B$),; CLOSE (1)
NEXT WAY
OPEN (1)"s"; %BAD=1; L$=FNBYTE$(1)+MID("x",V[%BAD]+1,0); CLOSE (1); PRINT L$,
OPENS=0; SET_PARAM 'TB'=0; PRINT ! => 18A18A1

! A function belongs to its statement with all that it has read, also if it has ended. Data that it has read in order
! to write something is finished.
OPEN (1)"k1"; OPEN (2)"k2"; L$=""
FOR I=1 TO 2; %BAD=I=2; READ (2,KEY=FNTWO$(1))A$,V[%BAD]; L$=L$+A$; NEXT I; PRINT L$ ! => 24
L$=""; READ (1,KEY="1")A$
FOR I=1 TO 3; %BAD=I=2; L$=L$+H'Plain$()+MID("x",V[%BAD]+1,0); NEXT I; PRINT L$ ! => 234
L$=""; READ (1,KEY="1")A$
FOR I=1 TO 2; %BAD=I=2; L$=L$+FNBOOK$(1)+MID("x",V[%BAD]+1,0); NEXT I; PRINT L$ ! => 24
! The same holds for a record at which a line of the function has failed, and for writes by events meanwhile.
L$=""; READ (1,KEY="1")A$
FOR I=1 TO 2; %BAD=I=2; L$=L$+FNNEXT$(1)+MID("x",V[%BAD]+1,0); NEXT I; PRINT L$ ! => 35
DEF OBJECT S,"*system"; ON EVENT FROM S PROCESS H; READ (1,KEY="1")A$; ENABLE EVENT TIME_OF_DAY=.02
%BAD=1; L$=FNSLOW$(1)+MID("x",V[%BAD]+1,0); DISABLE EVENT TIME_OF_DAY; PRINT L$ ! => 2
CLOSE (1); CLOSE (2)

! If the trigger program fails after a write, removal or lock, only its label runs again, not the operation.
KEYED "w",3,0,-20; KEYED "n",[1:1:3:"+"],0,-200,OPT="1"; INDEXED "wi",0,9; SERIAL "ws"
OPEN (1)"w"; SET_CHANNEL (1)PROGRAM "says_no"
FOR I=1 TO 4; %NO=I=2; WRITE (1,KEY=STR(I:"000"),DOM=TWICE)"r"+STR(I); NEXT I
READ (1,KEY="002")A$; %NO=1; REMOVE (1,KEY=KEC(1)); READ (1)A$
PRINT A$,KEL(1) ! => r3004
! The program has changed the record, or removed it.
HOW=1; A$="old"; %NO=1; WRITE (1,KEY="005",DOM=TWICE)A$; READ (1,KEY="005")A$; PRINT A$ ! => new
HOW=2; A$="old"; %NO=1; WRITE (1,KEY="006",DOM=TWICE)A$; READ (1,KEY="006")A$; PRINT A$ ! => old
HOW=0; N=TRIES; %NO=1; LOCK (1); %NO=1; UNLOCK (1); PRINT TRIES-N ! =>  2
CLOSE (1)
KEYED "t",[1:1:3],0,-200,OPT="1"; OPEN (1)"t"; SET_CHANNEL (1)PROGRAM "says_no"; HOW=3
TRANSACTION BEGIN; WRITE (1)"a00first"; %NO=1; WRITE (1)"b00second"; TRANSACTION SAVE
READ (1,KEY="b00")A$; PRINT A$,KEF(1) ! => b00secondb00
HOW=0; CLOSE (1)
F$[1]="ws"; F$[2]="wi"; F$[3]="n"; F$[4]="*memory*"
FOR K=1 TO 4
OPEN LOCK (1)F$[K]; SET_CHANNEL (1)PROGRAM "says_no"
FOR I=1 TO 4; %NO=I=2 OR I=4; WRITE (1)DIM(3*(K=3))+"r"+STR(I); NEXT I
%NO=1; IF K=1 THEN PRINT (1)"r5",'LF',"r6"; CLOSE (1); OPEN (1)"ws"
IF K=4 THEN READ (1,IND=1)A$; %NO=1; REMOVE (1)
L$=""; IF K=3 THEN READ (1,KEY="001")L$ ELSE READ (1,IND=0)L$
GOSUB READS
CLOSE (1); PRINT L$
NEXT K
! => r1r2r3r4r5r6
! => r1r2r3r4
! => 001r1002r2003r3004r4
! => r1r2r4
END
SELECTS: SELECT A$ FROM 1
L$=L$+A$
NEXT RECORD
RETURN
READS: WHILE 1
READ (1,END=*BREAK)A$
L$=L$+A$
WEND
RETURN
TWICE: PRINT "twice",ERR; END
AGAIN: TRIES++; %BAD=0
IF OPENS THEN OPEN (2)"i"; CLOSE (2)
IF TRIES>200 THEN PRINT "in vain",ERR,ERROR_LINE; END
IF HOW=1 THEN A$="new"
IF HOW=2 THEN REMOVE (1,KEY="006")
IF HOW=4 THEN READ (1,KEY="5")B$; READ (2,IND=4)B$
IF HOW=3 THEN TRANSACTION RESTORE; TRANSACTION BEGIN
RETRY
NEXTS: DIM V[0]; READ (1)A$,V[%BAD]; RETURN A$
PLAIN: READ (1)A$; RETURN A$
TICK: WRITE (2)"1"; RETURN
DEF FNTWO$(X)
READ (1)A$
READ (1)A$; RETURN KEC(1)
END_DEF
DEF FNBYTE$(X)
READ (1,SIZ=1)A$; RETURN A$
END_DEF
DEF FNBOOK$(X)
READ (1)A$; WRITE (2)A$; RETURN A$
END_DEF
DEF FNNEXT$(X)
READ (1,ERR=OTHER)A$,V[1]
OTHER: READ (1)A$; RETURN A$
END_DEF
DEF FNSLOW$(X)
READ (1)A$; WAIT .05; RETURN A$
END_DEF
DEF FNR$(X)
READ (1)A$,V[%BAD]; RETURN A$
END_DEF
DEF FNB(X)
B=%BAD; %BAD=0; RETURN B
END_DEF
