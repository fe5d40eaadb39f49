! START in the start-up program takes effect once: the interpreter restarts, and then runs the user's program.
SHELL WAIT "cp -rL $VLT_BUILD/library lib"
SERIAL "lib/_start.up"; OPEN LOCK (1)"lib/_start.up"
PRINT (1)"PRINT ""begins""; START 5000"; CLOSE (1)
SERIAL "work"; OPEN LOCK (1)"work"; PRINT (1)"PRINT ""works"""; CLOSE (1)
SHELL WAIT "timeout 20 $VLT_BUILD/vltwin -L:lib work >out"
OPEN (1)"out"
WHILE 1; INPUT (1,END=*BREAK)L$; PRINT L$; WEND
! => begins
! => begins
! => works
