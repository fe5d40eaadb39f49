! not elsewhere: widgets stand in windows of the machine where the program runs
! Qt widgets as components, named by their classes.
! terminals: window
SETERR *PROCEED
DEF OBJECT C,@(2,3,40,12),"QCalendarWidget"
C'selectedDate$="2026-12-24"
PRINT C,C'selectedDate," ",C'selectedDate$ ! =>  32001 46380 2026-12-24
K=C'VltConstants; PRINT K'SingleSelection,C'VltVisible ! =>  1-1
! The user's actions arrive as signals.
! user: click 20,9
ON EVENT "clicked" FROM C PREINPUT 500
INPUT Q$; PRINT CTL," ",C'selectedDate$ ! =>  500 2026-12-16
! Calls, wrong types, enumerations by name, optional arguments
C'setSelectedDate("2027-01-31"); C'showNextMonth(); PRINT C'selectedDate$ ! => 2027-01-31
C'setSelectedDate("soon"); PRINT ERR," ",MID(MSG(-1),1,42) ! =>  88 The value is of a wrong type (Parameter 1)
C'selectionMode$="NoSelection"; PRINT C'selectionMode ! =>  0
! Values that a widget can't use are refused.
C'firstDayOfWeek=9; C'minimumWidth=1E10; PRINT C'firstDayOfWeek<8,C'minimumWidth,ERR ! =>  1 0 88
! A widget is a control like any other.
HIDE CONTROL C; PRINT C'VltVisible ! =>  0
SHOW CONTROL C; PRINT C'VltVisible ! => -1
SET_FOCUS C; SET_FOCUS READ N; PRINT N=C ! =>  1
! A saved widget is created again; its text keeps characters with a meaning in XML.
DEF OBJECT L,@(45,3,20,1),"QLabel"; L'text$="a<b & ""c"""
PRINT L'VltSave("label") ! =>  1
DEF OBJECT M,@(45,5,20,1),"[design]label"; PRINT M'text$=L'text$,M'VltISA$ ! =>  1QLabel
! Pictures
DEF OBJECT Q,"[picture]*!Calendar"
L'setPixmap(*Q); Z=L'sizeHint; PRINT Z'GetData(0)=Q'Width ! =>  1
M'pixmap=Q; Z=M'sizeHint; PRINT Z'GetData(1)=Q'Height ! =>  1
DEF OBJECT D,@(45,7,30,8),"[file]manual.html"; PRINT D'plainText$,D'VltISA$
! => Manual
! => How to count the stock. QTextBrowser
DEF OBJECT D,"[file]none.html"; PRINT ERR ! =>  12
DEF OBJECT D,"QNothing"; PRINT ERR ! =>  12
! The user chooses the class.
! user: menu QSpinBox
DEF OBJECT D,@(45,16,10,1),"*"; PRINT D'VltISA$ ! => QSpinBox
! The object and its control are destroyed together, whichever is destroyed first.
DROP OBJECT L; N=L'VltID; PRINT ERR ! =>  65
PRINT 'WINDOW'(10,5,50,15),
DEF OBJECT S,@(1,1,20,1),"QSpinBox"; S'value=7; PRINT S'value ! =>  7
! Events that a statement has caused arrive before the next statement.
DEF CLASS "Listener"
PROPERTY Heard
METHOD Changed(N) HEARD FOR EVENT "valueChanged"
END_DEF
H=NEW("Listener"); ON EVENT FROM S PROCESS H; S'value=5; PRINT H'Heard ! =>  5
PRINT 'POP',
N=S'value; PRINT ERR ! =>  65
END
HEARD: ENTER N; Heard=N; RETURN
