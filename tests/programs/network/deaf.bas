! Two hundred ask the web service among the examples, and twenty of them take no answer: nobody else waits for them.
KEYED "prices",6,0,-100; OPEN (1)"prices"
FOR I=1 TO 8000; C$=STR(I:"000000"); WRITE (1,KEY=C$)C$,"Wing nut of size "+C$,I; NEXT I
CLOSE (1)
SHELL WAIT "python3 crowd.py"
! => nobody else waits for them
! => what waits takes less memory than the page says
! => who takes his answers later has all of them
