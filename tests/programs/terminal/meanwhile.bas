! terminals: window
! not elsewhere: an event waits until the box there is answered
! An event closes a window under a message box. The box closes, too, as if the user had pressed Escape.
! user: screen meanwhile.png
! user: answer Yes
DEF CLASS "Watcher"
METHOD Tick() Tick FOR EVENT "Timeout"
END_DEF
DEF OBJECT S,"*system"
W=NEW("Watcher"); ON EVENT FROM S PROCESS W
PRINT 'PANEL'(2,2,40,10,"Order"),
ENABLE EVENT TIME_OF_DAY=.2
MSGBOX "Save it?","","YESNO",A$; PRINT A$ ! => NO
END
TICK: DISABLE EVENT TIME_OF_DAY
PRINT 'DROP'(-1),
RETURN
