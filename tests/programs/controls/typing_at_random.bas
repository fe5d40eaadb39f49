! terminals: window remote
! Random typing, clicking and pasting, faster than the program handles it: each letter arrives where it belongs. The last
! line is the result of a model of the form.
! user: paste clip.txt
! user: key Ctrl+a
! user: key Delete
! user: type hhd
! user: + key Enter
! user: + type cbh
! user: type a
! user: + click 21,8
! user: + key Tab
! user: + key Tab
! user: + type b
! user: + type d
! user: + key Tab
! user: + key Shift+Tab
! user: + type dde
! user: + type bhe
! user: type bef
! user: + key Tab
! user: + type bgb
! user: + key Enter
! user: type a
! user: + type h
! user: + type ggb
! user: + key Tab
! user: type efb
! user: + type bc
! user: + type a
! user: + type cd
! user: + type c
! user: type bg
! user: + click 21,2
! user: + type ead
! user: + type bac
! user: + type af
! user: + key Enter
! user: + type b
! user: type daf
! user: + key Tab
! user: + type hcg
! user: + type e
! user: + key Ctrl+v
! user: + key Enter
! user: type c
! user: + type hb
! user: + type b
! user: + type dg
! user: + type hec
! user: + key Ctrl+v
! user: key F4
FOR I=1 TO 5; MULTI_LINE I+10,@(2,I*2,20,1); NEXT
LIST_BOX 16,@(30,1,20,5); LIST_BOX LOAD 16,"alpha|beta|gamma|"
GRID 17,@(30,8,40,6); G=17; G'ColumnsWide=1; G'RowsHigh=1
SET_FOCUS 11
REPEAT; OBTAIN @(0,20),K$; V=CTL; WAIT .02; IF V=2 THEN SET_FOCUS 13
UNTIL V=4
FOR I=1 TO 5; MULTI_LINE READ I+10,A$; PRINT "<"+A$+">",; NEXT
GRID FIND 17,1,1,A$; PRINT "<"+A$+">" ! => <hhdcbhaeadbacafbdaf><hcgezzchbbdgheczz><><><><efbbcacdcbg>
