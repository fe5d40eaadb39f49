! Creates the logo brand.jpg with 1800 by 700 pixels.
OPEN (1)"*bitmap*;WIDTH=15;LENGTH=5.8333;DPI=120"
FOR I=0 TO 14; PRINT (1)'PEN'(0,1,0),'BRUSH'(1,I),'RECTANGLE'(I*80,I*20,I*80+80,I*20+200),; NEXT I
PRINT (1)'FONT'("Arial",-90),'TEXT'(100,100,"Brand & Co"); SAVE FILE (1) TO "brand.jpg"; CLOSE (1)
