! Pages as a picture, as a print file and at a print server, which share the same drawing code.
SETERR *PROCEED
OPEN (3)"*bitmap*"; PRINT (3)"Hello"; A$=FIN(3); PRINT ASC(A$(3,1)),ASC(A$(4,1))    ! =>  85 66
SAVE FILE (3) TO "a.bmp"; OPEN (1,RECORD_SIZE=1)"a.bmp"; READ RECORD (1,SIZ=26)A$; CLOSE (1)
PRINT A$(1,2),DEC($00$+A$(20,1)+A$(19,1)),DEC($00$+A$(24,1)+A$(23,1))                ! => BM 1020 1320
OPEN (4)"*bitmap*;WIDTH=0"; PRINT ERR                                                ! =>  41

! Text continues through its cells, numbers are aligned at their decimal points, and the next page is landscape.
OPEN (2)"*winprt*;FILE=w.pdf"; PRINT (2)"Customer ",DIM(70,"0123456789"),"x",'PICTURE'(0,320,800,1120,"#3",6)
PRINT (2)'LM','FF',"Müller €",'FONT'("Arial",-10),'DF','JD'
PRINT (2)@(20),12.5:"#,##0.00"; PRINT (2)@(20),1234.5:"#,##0.00"; CLOSE (2)
SHELL WAIT "(qpdf --check w.pdf | grep -c 'No syntax'; pdftotext w.pdf - | grep -c 'Customer 0123.*9x\|Müller €'; pdfinfo -f 2 -l 2 w.pdf | grep 'Page.*size' | cut -c18-40) >out"
OPEN (1)"out"; FOR I=1 TO 3; READ (1)A$; PRINT A$; NEXT; CLOSE (1) ! => 1
                                 ! => 2
                                 ! => 841.8 x 595.2 pts (A4)

! MARGINS= stay left and top when the page turns, unless they leave no room, and OFFSET= moves text in the same
! direction on each page. The numbers are positions in hundredths of an inch.
CASES$="|MARGINS=1i:.5i:0:0|OFFSET=1000:0|MARGINS=1i:.5i:0:0;OFFSET=1000:0|MARGINS=.5i:5i:.3i:5i|"
SHELL WAIT "printf '%s' '/<word/ {printf ""%s %.0f %.0f  "",substr($9,2,1),$2/.72,$4/.72}' >places"
FOR I=1 TO 6; OPTION$=""; IF I<6 THEN READ_DATA FROM CASES$,SEP="|" TO OPTION$; CASES$=CASES$(LEN(OPTION$)+2)
OPEN (2)"*winprt*;DEFAULT;FILE=turns.pdf;"+OPTION$; PRINT (2)"A",'LM',; IF I=6 THEN PRINT (2)'MN37'(500,250),
PRINT (2)'FF',"B",; IF I=6 THEN PRINT (2)'MN37'(0,0),
PRINT (2)'PM','FF',"C"; CLOSE (2); SHELL WAIT "pdftotext -bbox turns.pdf - | awk -F'[""]' -f places; echo"; NEXT I
                                 ! => A 25 25  B 25 25  C 25 25
                                 ! => A 100 50  B 100 50  C 100 50
                                 ! => A 125 25  B 125 25  C 125 25
                                 ! => A 200 50  B 200 50  C 200 50
                                 ! => A 50 500  B 500 50  C 50 500
                                 ! => A 25 25  B 75 50  C 25 25
! With cells of a fixed shape, the rest of a line counts, and '!P' increases the distance of lines: here by a point.
FOR I=0 TO 1; SET_PARAM '!P'=I*100; OPEN (2)"*winprt*;DEFAULT;FILE=turns.pdf;FORCE6X10=Y"; A$=FIN(2); PRINT ASC(A$(4,1)),
FOR L=1 TO ASC(A$(4,1)); PRINT (2)"x"; NEXT L; CLOSE (2)
SHELL WAIT "pdftotext -bbox turns.pdf - | awk -F'[""]' '/<word/ {n++; y=$4; if (n==1) first=y} /<page/ {p++} END {printf "" lines, %d page, %.1f points\n"",p,(y-first)/(n-1)}'"; NEXT I
                                 ! =>  68 lines, 1 page, 12.0 points
                                 ! =>  62 lines, 1 page, 13.0 points
SET_PARAM '!P'=0; ERASE "turns.pdf"

! A closed file is complete and readable for other programs. If the next document is cancelled or empty, the last
! one stays.
OPEN (2)"*winprt*;FILE=i.pdf"; PRINT (2)"Invoice 1"; CLOSE (2); RENAME "i.pdf" TO "k.pdf"; SHELL WAIT "ls *.pdf"  ! => k.pdf
! => w.pdf
OPEN (2)"*winprt*;FILE=k.pdf"; PRINT (2)"Inv",'AB'; CLOSE (2)
OPEN (2)"*winprt*;FILE=k.pdf"; CLOSE (2); SHELL WAIT "pdftotext k.pdf - | head -1"       ! => Invoice 1

! Without a printer, the message begins with a hint, before the words that programs check.
SHELL WAIT "echo 'OPEN (1)""*winprt*;Office""' | CUPS_SERVER=$PWD/none $VLT_BUILD/vltwin 2>&1 | cut -c1-50"
! => File not found or already exists: *winprt*;Office
! => Nothing can be printed here: no printer is set up.
! => PrintDlg Error - Dev Names Structure is Null: no p

! A port that another process uses is reported as busy, not as missing.
SHELL WAIT "touch port; printf '[ports]\nLPT1=%s\n' $PWD/port >port.ini; echo 'OPEN (1)""LPT1""; OPEN (2)""LPT1""' | VLTINI=$PWD/port.ini $VLT_BUILD/vltwin 2>&1 | grep LPT1.is"
! => LPT1 is in use by another program or channel

! A job with options, no job without output, raw bytes, trays, and a server that stops and starts again
SHELL WAIT "sh with_printers.sh orders 9 >out 2>errors; for i in 3 4 5 6 7; do pdftotext jobs/$i.data - | head -1; done >>out; pdftotext jobs/1.data - | grep -c 'Müller €' >>out; pdffonts jobs/1.data | grep -c 'yes yes' >>out; od -An -tx1 jobs/2.data >>out; grep -o 'media=[a-z0-9]*\|InputSlot=[A-Za-z]*\|sides=[a-z-]*' jobs/1.options >>out; cut -d' ' -f1,2 jobs/1.options jobs/8.options jobs/9.options >>out; ls jobs | wc -l >>out; ls ${TMPDIR:-/tmp}/print-* 2>/dev/null | wc -l >>out"
OPEN (1)"out"
SHOW: READ (1,END=SHOWN)A$; PRINT A$; GOTO SHOW ! =>  0
                                 ! =>  0
                                 ! =>  12
                                 ! =>  15
                                 ! => Closed,Office,Plain,
                                 ! => Closed on CUPS,Office on CUPS,Plain on CUPS,
                                 ! => Plain on CUPS
                                 ! =>  46
                                 ! => RANGE=ALL;COPIES=3;MARGINS=1000:500:-1:393;OFFSET=0:0;DRIVER=CUPS
                                 ! => 1:top,2:bottom,
                                 ! =>  46
                                 ! =>  15
                                 ! =>  13
                                 ! =>  13
                                 ! => closed
                                 ! => closed
                                 ! => first
                                 ! => second
                                 ! => first
                                 ! => second
                                 ! => late
                                 ! => 1
                                 ! => 1
                                 ! =>  41 0d 0a
                                 ! => media=iso
                                 ! => sides=two-sided-long-edge
                                 ! => InputSlot=Bottom
                                 ! => 2 orders
                                 ! => 1 orders
                                 ! => 1 notes
                                 ! => 18
                                 ! => 0
! The dialog begins with the program's options, and the server gets all options that the user chooses there.
SHOWN: SHELL WAIT "echo answer Print >person; rm -rf jobs cache run spool; VLTTERM=window VLTUSER=$PWD/person QT_QPA_PLATFORM=offscreen sh with_printers.sh asks 1 >out 2>&1; grep -o '^3\|layout=lrtb\|sides=[a-z-]*' jobs/1.options; pdfinfo jobs/1.data | grep -o '595.2 x 419.4'"
                                 ! => 3
                                 ! => layout=lrtb
                                 ! => sides=two-sided-long-edge
                                 ! => 595.2 x 419.4
! Settings that were read, changed and restored contain nothing of the change. A list of changes keeps the others.
SHELL WAIT "rm -rf jobs cache run spool; sh with_printers.sh restored 2; for i in 1 2; do grep -o 'print-color-mode=[a-z]*\|print-quality=.\|sides=[a-z-]*\|InputSlot=[A-Za-z]*\|copies=.' jobs/$i.options | sort | tr '\n' ' '; pdfinfo jobs/$i.data | grep -o A4; done"
                                 ! =>  1
                                 ! => InputSlot=Top print-color-mode=color A4
                                 ! => InputSlot=Top print-color-mode=monochrome sides=two-sided-long-edge A4
! Whichever connection to the server breaks, each job is printed once, and CLOSE reports the truth.
SHELL WAIT "rm -rf jobs cache run spool; sh with_printers.sh lost 1 line"
                                 ! => answer has arrived
                                 ! => piece  15
                                 ! => server 15
                                 ! => answer
                                 ! => piece
                                 ! => server
