0010 ! A program that changes its own lines runs the new ones at once.
0020 DIM F$[6]
0030 FOR I=1 TO 6; F$[I]="0900 REM"; NEXT I
0040 F$[4]="0810 T$+=""second """; F$[5]="0810 T$+=""third """
0050 I=0
0060 REPEAT
0070 I=I+1
0080 GOSUB 0800
0090 EXECUTE F$[I]
0100 UNTIL I=6
0110 PRINT T$                                ! => first first first first second third
0130 SERIAL "part"; OPEN LOCK (1)"part"; PRINT (1)"0810 T$+=""merged """; CLOSE (1)
0140 T$=""; FOR I=1 TO 3; GOSUB 0800; IF I=2 THEN MERGE "part"
0150 NEXT I
0160 PRINT T$                                ! => third third merged
0170 ! No change takes longer than the one before.
0180 FOR I=1 TO 100000; EXECUTE "0830 Y=X*"+STR(I); X=2; GOSUB 0830; NEXT I
0190 PRINT Y                                 ! =>  200000
0700 END
0800 COUNT=COUNT+1
0810 T$+="first "
0820 RETURN
0830 Y=0
0840 RETURN
