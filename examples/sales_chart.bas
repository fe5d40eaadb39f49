! Shows sales by month and region as a chart, as a table, or as a PDF file with both:
!
!   VLTTERM=window ./run examples/sales_chart.bas    the chart
!   ./run examples/sales_chart.bas                   the table, on any terminal
!   VLTTERM=window QT_QPA_PLATFORM=offscreen ./run examples/sales_chart.bas -ARG sales.pdf
!                                                    the PDF file, also on a machine without a display
!
! A click on a region in the chart, or on its name, shows what the region has bought.

DIM REGION$[1:4],COLOUR$[1:4],ARTICLE$[1:5],TONS[1:4,1:12],BOUGHT[1:4,1:5]
REGION$[1]="North",REGION$[2]="South",REGION$[3]="East",REGION$[4]="West"
COLOUR$[1]="RGB:31,119,180",COLOUR$[2]="RGB:255,127,14",COLOUR$[3]="RGB:44,160,44",COLOUR$[4]="RGB:148,103,189"
ARTICLE$[1]="Apples",ARTICLE$[2]="Cherries",ARTICLE$[3]="Hops",ARTICLE$[4]="Pears",ARTICLE$[5]="Plums"
MONTHS$="Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec|"
KINDS$="2DCOLUMN|2DBAR|2DSTACK|2DLINE|2DAREA|2DPIE|3DCOLUMN|3DSTACK|3DAREA|3DRIBBON|3DPIE|"

OPEN (1,ERR=MAKE_FILE)"monthly_sales"
ADD_UP:
SELECT R,M,A,T FROM 1 BEGIN ""
TONS[R,M]=TONS[R,M]+T,BOUGHT[R,A]=BOUGHT[R,A]+T
NEXT RECORD
CLOSE (1)

TO$=""; TO$=ARG(1,ERR=*NEXT)
PRINT 'BLACK','_WHITE','DEFAULT','CS',
IF TO$<>"" THEN GOTO PAGE
WIDTH=58; GOSUB SHOW_CHART
LIST_BOX 60,@(60,1,18,8),OPT="A",NAME="Kind of chart"; LIST_BOX LOAD 60,KINDS$
LIST_BOX 70,@(60,11,18,7),FORMAT="L12 R5",SEP=",",NAME="Articles"
BUTTON 80,@(60,20,18,1.5)="&Save as picture"
PRINT @(60,0),"Show as",@(60,10),"Click a region",@(0,23),

REPEAT
OBTAIN @(0,23),KEY$
SWITCH CTL
CASE 50; CHART READ 50,R; GOSUB SHOW_REGION; BREAK
CASE 60; LIST_BOX READ 60,KIND$; IF KIND$<>"" THEN GOSUB SHOW_KIND
BREAK
CASE 80; SAVE CONTROL 50,"sales.png"; PRINT @(0,23),'CL',"The picture is in sales.png",; BREAK
CASE 4; IS_OVER=1; BREAK
END_SWITCH
UNTIL IS_OVER
PRINT 'CS',
END

SHOW_REGION:
IF R=0 THEN RETURN
PRINT @(60,10),PAD(REGION$[R],18),
LIST$=""
FOR A=1 TO 5; LIST$=LIST$+ARTICLE$[A]+","+STR(BOUGHT[R,A])+"|"; NEXT A
LIST_BOX LOAD 70,LIST$
RETURN

! 2DBAR has horizontal bars, so the tons are on the x-axis.
SHOW_KIND:
C'Fmt$=KIND$; IS_BAR=POS("BAR"=KIND$)>0
C'XAxisTitle$=TBL(IS_BAR,"","Tons"); C'YAxisTitle$=TBL(IS_BAR,"Tons","")
RETURN

SHOW_CHART:
CHART 50,@(0,0,WIDTH,22),OPT="B",FORMAT="2DCOLUMN",TIP="Click a region",ERR=TABLE
DATA$=""
FOR R=1 TO 4; DATA$=DATA$+REGION$[R]+"="
FOR M=1 TO 12; DATA$=DATA$+REPLACE(STR(TONS[R,M]),MID(STR(1.5),2,1),".")+","; NEXT M  ! CHART LOAD needs decimal points
DATA$(LEN(DATA$),1)="|"; NEXT R
CHART LOAD 50,DATA$
C=50; C'Title1$="Sales by region"; C'YAxisTitle$="Tons"; C'PointText$=MONTHS$
FOR R=1 TO 4; C'CurrentSet=R; C'TextColour$=COLOUR$[R]; NEXT R
C'CurrentSet=-1
RETURN

! Prints a page with the chart as a picture, and its figures. Paper has a higher resolution than a window, so the
! program enlarges the chart before it saves the picture. The chart's text grows with it.
PAGE:
WIDTH=80; GOSUB SHOW_CHART
CHART HIDE 50; C'Cols=300; C'Lines=66
SAVE CONTROL 50,"sales.png"
OPEN (2)"*pdf*;FILE="+TO$+";FORM=A4"
PRINT (2)'FONT'("Arial",.85),'DF','CPI'(10),'LPI'(6),'+S','PICTURE'(64,64,1160,700,"sales.png",6),@(4,29),
OUT=2; GOSUB FIGURES
CLOSE (2)
END

TABLE:
OUT=0; GOSUB FIGURES
END

FIGURES:
PRINT (OUT)"Tons   ",
FOR M=1 TO 12; PRINT (OUT)"  ",MONTHS$(M*4-3,3),; NEXT M
PRINT (OUT)""
FOR R=1 TO 4; PRINT (OUT)@(4*(OUT=2)),PAD(REGION$[R],7),
FOR M=1 TO 12; PRINT (OUT)TONS[R,M]:"-###0",; NEXT M
PRINT (OUT)""
NEXT R
RETURN

! Creates sample data: each region has its own season and preferred articles.
MAKE_FILE:
KEYED "monthly_sales",6,0,-40
OPEN (1)"monthly_sales"
FOR R=1 TO 4; FOR M=1 TO 12; FOR A=1 TO 5
T=INT((10+MOD(A*R,5)*9)*(1.3+SIN((M+R*3)*0.52)))
WRITE (1,KEY=STR(R:"00")+STR(M:"00")+STR(A:"00"))R,M,A,T
NEXT A; NEXT M; NEXT R
GOTO ADD_UP
