! not elsewhere: whoever sits there is asked for a name that is missing
! PDF files, checked line by line and with common tools.
SET_PARAM 'HP'=0; SETERR *PROCEED
OPEN (2,OPT="FILE=one.pdf;NOCOMPRESSION")"*pdf*"; PRINT (2)"A",'EP',"B",'SP',"C"; CLOSE (2)
GOSUB SHOW                       ! => 18 764 Td(A) Tj
                                 ! => 25 764 Td(B) Tj
                                 ! => 39 764 Td(C) Tj
                                 ! => /MediaBox [ 0 0 612 792]
                                 ! => 0 9
                                 ! => << /Size 9
                                 ! => xref at the right place

OPEN (2,OPT="FILE=one.pdf;NOCOMPRESSION;FORM=x:210mx297m;MARGIN=0:1i:0:1i")"*pdf*"
PRINT (2)@(10,5),"B",'LPI'(8),@(0,10),"C",'TEXT'(160,160,"a(b)\c"),'RECTANGLE'(160,160,320,320)
PRINT (2)'FLOOD'(50,50); PRINT ERR                                                   ! =>  29
PRINT (2)'FF',"next",'OPTION'("BOOKMARK","Part A"+CHR(9)+"Chapter 1")
PRINT (2)'OPTION'("BOOKMARK","Part A"+CHR(9)+"Chapter 2"); CLOSE (2)
GOSUB SHOW                       ! => 90 699 Td(B) Tj
                                 ! => 18 669 Td(C) Tj
                                 ! => 90 687 Td(a\(b\)\\c) Tj
                                 ! => 90 697 72 -72 re
                                 ! => 18 759 Td(next) Tj
                                 ! => /MediaBox [ 0 0 595 841]
                                 ! => /MediaBox [ 0 0 595 841]
                                 ! => /Count -2
                                 ! => 0 14
                                 ! => << /Size 14
                                 ! => xref at the right place

! Without output, or after 'AB', there is no file. A picture is stored once, and so is its transparency.
OPEN (2)"*pdf*;FILE=none.pdf"; CLOSE (2); OPEN (2)"*pdf*;FILE=none.pdf"; PRINT (2)"x",'AB'; CLOSE (2)
OPEN (1)"none.pdf"; PRINT ERR                                                        ! =>  12
OPEN (2)"*pdf*"; PRINT ERR                                                           ! =>  12
OPEN (2)"*pdf*;FILE=two.pdf;TITLE=Müller (€)"; FOR I=1 TO 3
PRINT (2)"Page",I," ä€",'PICTURE'(0,100,160,260,"!Calendar"),'FF',; NEXT; CLOSE (2)
SHELL WAIT "(qpdf --check two.pdf | grep -c 'No syntax'; pdfinfo two.pdf | grep -c 'Title: *Müller (€)'; grep -ac '/Subtype /Image' two.pdf; pdftotext two.pdf - | grep -c 'Page . ä€') >out"
OPEN (1)"out"; FOR I=1 TO 4; READ (1)A$; PRINT A$; NEXT; CLOSE (1) ! => 1
                                 ! => 1
                                 ! => 2
                                 ! => 3

! The library that embeds fonts writes the same page. After 'AB' it keeps what was printed before.
SET_PARAM 'HP'=1; OPEN (2)"*pdf*;FILE=three.pdf;FORM=A4;TITLE=Müller (€)"
PRINT (2)@(10,5),"B ä€",'FONT'("Arial",-14),'TEXT'(160,160,"in Arial"),'FONT'("Arial",-310),'TEXT'(0,0,"X"),'FF',"next",'OPTION'("BOOKMARK","Part A"+CHR(9)+"Chapter 1"),'AB'; CLOSE (2)
SHELL WAIT "(qpdf --check three.pdf | grep -c 'No syntax'; pdfinfo three.pdf | grep -c 'Title: *Müller (€)'; pdfinfo three.pdf | grep 'Page' | tr -s ' '; pdftotext -layout three.pdf - | grep -c 'B ä€\|in Arial\|next'; pdffonts three.pdf | grep -c 'LiberationSans.*yes'; pdftotext -bbox three.pdf - | grep '>B<' | cut -c1-35) >out"
OPEN (1)"out"; FOR I=1 TO 8; READ (1)A$; PRINT A$; NEXT; CLOSE (1) ! => 1
                                 ! => 1
                                 ! => Pages: 2
                                 ! => Page size: 595 x 841 pts (A4)
                                 ! => Page rot: 0
                                 ! => 3
                                 ! => 1
                                 ! =>     <word xMin="90.000000" yMin="80

! Bold headings end where their columns end, and have the same centre. A line is dashed also while a brush is set,
! and so are frames.
FOR I=0 TO 1; SET_PARAM 'HP'=I; OPEN (2)"*pdf*;FORM=A4;NOCOMPRESSION;FILE=bold.pdf"
PRINT (2)'FONT'("Arial",1),'DF','JR',@(40),"Amounts"
PRINT (2)@(40),'BB',"Amounts",'EB','JC'; PRINT (2)@(40),"middle"; PRINT (2)@(40),'BB',"middle",'EB'
PRINT (2)'PEN'(2,1,"BLACK"),'LINE'(100,240,600,240,600,300),'FRAME'(100,400,500,500,2,"Address"); CLOSE (2)
SHELL WAIT "pdftotext -bbox bold.pdf - | awk -F'\042' '/<word/ {n++; r[n]=$6; m[n]=$2+$6} END {print ((r[1]-r[2])^2<2), ((m[3]-m[4])^2<8), n}' >out; grep -acx b bold.pdf >>out"
OPEN (1)"out"; READ (1)A$; READ (1)B$; PRINT A$," ",B$; CLOSE (1); NEXT I
                                 ! => 1 1 5 0
                                 ! => 1 1 5 0

! A string fits into the box that was measured for it, at any position: 20 boxes of one line, one of three with a
! tab, which is as wide as 8 spaces. A string that begins left of the page is complete, too.
FOR HP=0 TO 1; SET_PARAM 'HP'=HP; FOR LINES=6 TO 8 STEP 2; OPEN (2)"*pdf*;FORM=A4;FILE=boxes.pdf"
PRINT (2)'LPI'(LINES),'FONT'("Arial",1),
FOR I=1 TO 20; T$="Chain"+STR(I*I*I)+" oil"; X=I*7; Y=I*37; W=TEXT_WIDTH(T$,2); H=TEXT_HEIGHT(T$,SIZ=W,2)
PRINT (2)'TEXT'(X,Y,X+W,Y+H,T$,"W"),; NEXT I
T$="Bolts for bridges,"+$09$+"washers for the bolts, nuts"; W=@X(15,2); PRINT (2)'TEXT'(0,800,W,800+TEXT_HEIGHT(T$,SIZ=W,2),T$,"W"),
PRINT (2)'TEXT'(-2,1000,"whole line"),; CLOSE (2)
SHELL WAIT "pdftotext -raw boxes.pdf - | sed 's/^Chain[0-9]* oil$/text/' | uniq -c | sed 's/^ *//' >out"
OPEN (1)"out"; FOR I=1 TO 5; READ (1)A$; PRINT A$,"; ",; NEXT I; PRINT; CLOSE (1); NEXT LINES; NEXT HP
                                 ! => 20 text; 1 Bolts for bridges,; 1 washers for the; 1 bolts, nuts; 1 whole line;
                                 ! => 20 text; 1 Bolts for bridges,; 1 washers for the; 1 bolts, nuts; 1 whole line;
                                 ! => 20 text; 1 Bolts for bridges,; 1 washers for the; 1 bolts, nuts; 1 whole line;
                                 ! => 20 text; 1 Bolts for bridges,; 1 washers for the; 1 bolts, nuts; 1 whole line;

! Bar codes: bars have their exact width at any position, so that scanners can read them. Pictures join without gaps.
FOR HP=0 TO 1; SET_PARAM 'HP'=HP; OPEN (2)"*pdf*;FORM=A4;NOCOMPRESSION;FILE=bars.pdf"
FOR I=1 TO 5; FOR X=0 TO 90 STEP 9; PRINT (2)'RECTANGLE'(X+I*90,99,X+I*91,199),; NEXT X; NEXT I
PRINT (2)'PICTURE'(33,300,40,307,"!Calendar",2),; CLOSE (2)
SHELL WAIT "tr -d '\r' <bars.pdf | awk '/ re$/ {n++; i=int((n+10)/11); if (($3/i-.45)^2>1e-6) print $3} / cm$/ {print n,($(NF-6)-3.15)^2<1e-6,($(NF-2)-32.85)^2<1e-6}'"
NEXT HP
                                 ! => 55 1 1
                                 ! => 55 1 1

! Circles are round: the middle of each quarter is as far from the centre as its ends, 45 points.
FOR HP=0 TO 1; SET_PARAM 'HP'=HP; OPEN (2)"*pdf*;FORM=A4;NOCOMPRESSION;FILE=round.pdf"
PRINT (2)'CIRCLE'(300,300,100),; CLOSE (2)
SHELL WAIT "tr -d '\r' <round.pdf | awk '/ m$/ {x=$1; y=$2} / c$/ {n++; a=(x+3*$1+3*$3+$5)/8-(n%2?$5:x); b=(y+3*$2+3*$4+$6)/8-(n%2?y:$6); printf ""%.1f "",sqrt(a*a+b*b); x=$5; y=$6} END {print n}'"
NEXT HP
                                 ! => 45.0 45.0 45.0 45.0 4
                                 ! => 45.0 45.0 45.0 45.0 4

! The number of lines on a page
OPEN (2)"*pdf*;FILE=lines.pdf"; FOR I=1 TO 200; PRINT (2)"x"; NEXT; CLOSE (2)
SHELL WAIT "for p in 1 2 3 4; do pdftotext -f $p -l $p lines.pdf - | grep -c x; done | tr '\n' ' ' >out"
OPEN (1)"out"; READ (1)A$; PRINT A$; CLOSE (1) ! => 63 63 63 11

! An image header that claims billions of pixels uses no memory; margins as wide as the page leave nothing visible.
HUGE$=$89504E470D0A1A0A0000000D494844520000EA600000EA6008020000000FB0E215000000004944415435AF061E$
SERIAL "huge.png"; OPEN (1,RECORD_SIZE=1)"huge.png"; WRITE RECORD (1,IND=0)HUGE$; CLOSE (1)
OPEN (2)"*pdf*;FILE=none.pdf"; PRINT (2)'PICTURE'(0,0,100,100,"huge.png"); PRINT ERR; CLOSE (2)     ! =>  15
OPEN (2)"*pdf*;FILE=none.pdf;MARGINS=9i:1i:1i:1i"; PRINT ERR                                         ! =>  12

! A picture is printed as it was when it was drawn, also if its file has been changed or deleted since.
OPEN (3)"*bitmap*;WIDTH=1;LENGTH=1;DPI=20"
FOR I=0 TO 1; SET_PARAM 'HP'=I; OPEN (2,OPT="FILE=p"+STR(I)+".pdf")"*pdf*"; SAVE FILE (3) TO "p.jpg"
FOR J=1 TO 3; PRINT (2)'PICTURE'(0,0,100,100,"p.jpg",6),'PICTURE'(0,200,100,300,"#3",6),'FF',; NEXT J
PRINT (3)'RECTANGLE'(0,0,10+I*20,30); SAVE FILE (3) TO "p.jpg"
PRINT (2)'PICTURE'(0,0,100,100,"p.jpg",6),'PICTURE'(0,200,100,300,"#3",6); ERASE "p.jpg"; CLOSE (2); NEXT I; CLOSE (3)
SHELL WAIT "for i in 0 1; do pdfimages -list p$i.pdf | tail -n +3 | wc -l; pdfimages -list p$i.pdf | tail -n +3 | tr -s ' ' | cut -d' ' -f12 | sort -u | wc -l; done >out"
OPEN (1)"out"; FOR I=1 TO 4; READ (1)A$; PRINT A$; NEXT; CLOSE (1) ! => 8
                                 ! => 4
                                 ! => 8
                                 ! => 4

! Information about fonts and sizes
OPEN (2)"*pdf*;FILE=fonts.pdf"; PRINT 'FONT'(LIST PROPERTIES FOR "Courier-Bold",2); A$='FONT'(LIST "Arial",2) ! => Courier-Bold:INTERNAL+FIXED+ANSI+BOLD,
PRINT A$(1,5),LEN(A$),TEXT_WIDTH("Hello",2),TEXT_HEIGHT("a b",2,FONT="Arial,-24",SIZ=30)                       ! => 4,5,6 394 80 106
OPEN (3)"*bitmap*"; TERMINAL_SIZE (3)100,50; A$=FIN(3); PRINT ASC(A$(3,1)),ASC(A$(4,1)),@X(2,3),@Y(1,3)        ! =>  100 50 32 41
PRINT (3)FNKEEP$(@Y(1)),; PRINT K,@Y(3)=@Y(3,0)        ! =>  41 1
PRINT (3)'L8'; A$=FIN(3); PRINT ASC(A$(4,1)); PRINT (3)'LPI'(6),'CPI'(12); A$=FIN(3); PRINT ASC(A$(3,1)),ASC(A$(4,1)) ! =>  88
                                 ! =>  102 66
PRINT POS("Liberation Sans=TRUETYPE+VARIABLE+ANSI+BOLD,"='FONT'(LIST PROPERTIES FOR "Liberation Sans",3))>0     ! =>  1
CLOSE (2); CLOSE (3)

! If the disk has no room for the new document, the old one stays; otherwise the new one has its permissions.
SHELL WAIT "chmod 640 two.pdf; cp two.pdf old.pdf; prlimit --fsize=300: --pid $PPID"
FOR I=0 TO 2; SET_PARAM 'HP'=I; N$="*pdf*"; IF I=2 THEN N$="*winprt*"
OPEN (2)N$+";FILE=two.pdf"; PRINT (2)"new"; DEF ERR=0; CLOSE (2); PRINT ERR,; CLOSE (2); NEXT; PRINT  ! =>  283 283 283
SHELL WAIT "prlimit --fsize=unlimited --pid $PPID; cmp two.pdf old.pdf && ls | grep -c new >out"
OPEN (1)"out"; READ (1)A$; PRINT A$; CLOSE (1)                                      ! => 0
FOR I=0 TO 2; SET_PARAM 'HP'=I; N$="*pdf*"; IF I=2 THEN N$="*winprt*"
OPEN (2)N$+";FILE=two.pdf"; PRINT (2)"new",I; CLOSE (2)
SHELL WAIT "(pdftotext two.pdf - | head -1; stat -c %a two.pdf) >out"
OPEN (1)"out"; READ (1)A$; READ (1)B$; PRINT A$," ",B$; CLOSE (1); NEXT ! => new 0 640
                                 ! => new 1 640
                                 ! => new 2 640
END
DEF FNKEEP$(K)=""

SHOW: OPEN (1)"one.pdf"; LAST$=""
NEXT_LINE: READ (1,END=SHOWN)A$
IF POS(" Tj"=A$)+POS(" re"=A$)+POS("Media"=A$)+POS("/Size"=A$)+POS("Count -"=A$)>0 THEN PRINT A$
IF LAST$="xref" THEN PRINT A$
IF LAST$="startxref" THEN PLACE=NUM(A$)
LAST$=A$; GOTO NEXT_LINE
SHOWN: CLOSE (1); OPEN (1,RECORD_SIZE=1)"one.pdf"; READ RECORD (1,IND=PLACE,SIZ=4)A$; CLOSE (1)
PRINT A$," at the right place"
RETURN
