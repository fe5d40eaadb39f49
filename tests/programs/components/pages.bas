! The manual lists all members and settings of components, and its programs work together.
! bus
DEF OBJECT V,"*VARIANT"; NAMES$=REPLACE(V'*,"()",""); PAGE$="components.md"
WHILE NAMES$<>""
READ_DATA FROM NAMES$,SEP="," TO NAME$; NAMES$=MID(NAMES$,LEN(NAME$)+2)
IF MID(NAME$,1,3)="Vlt" THEN WANTED$="| `X'"+NAME$; GOSUB LOOK; MEMBERS++
WEND
PRINT MEMBERS ! =>  25
KEYED "names",[1:1:9],0,-9; MULTI_LINE 10,@(1,1,9,1); F=10
F'AutoComplete$="AUTOPURGE=YES;DATAFILE=names;EXPIRED=1;PREFIX=a;READONLY=NO;KNO=0;FIELD=1;OFFSET=1;LENGTH=1;DISPLAY=1;RETVAL=1"
F'Calendar$="CALENDAR=YES;CONTENTS=a;DTE=YYYY;HEIGHT=1;SHOWBUTTON=NO;WIDTH=1"
SETTINGS$=F'AutoComplete$+F'Calendar$; PAGE$="controls.md"
WHILE SETTINGS$<>""
READ_DATA FROM SETTINGS$,SEP=";" TO SETTING$; SETTINGS$=MID(SETTINGS$,LEN(SETTING$)+2)
WANTED$=" "+SETTING$(1,POS("="=SETTING$)); GOSUB LOOK; SETTINGS++
WEND
PRINT SETTINGS ! =>  17
! An object that another program returns
SHELL WAIT "for f in shop buyer; do sed -n ""/basic $f.bas$/,/^.*\`$/{/\`/d;p}"" $VLT_ROOT/docs/reference/components.md >$f.bas; done"
SHELL "$VLT_BUILD/vltwin shop.bas </dev/null &"
SHELL WAIT "until $VLT_BUILD/vltwin buyer.bas </dev/null 2>none; do sleep .1; done"
! =>  15
! => Nut 0.15
END
LOOK: WANTED$=""""+REPLACE(WANTED$,"`","\`")+""""
SHELL WAIT "grep -qF "+WANTED$+" $VLT_ROOT/docs/reference/"+PAGE$+" || echo "+PAGE$+" lacks "+WANTED$
RETURN
