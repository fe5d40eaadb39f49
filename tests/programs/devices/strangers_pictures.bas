! An untrusted order contains the control sequence of a picture. Printing the order must not reveal a picture file.
PRINT 'OPTION'("LOGFILE","log"),
OPEN (1)"*bitmap*;WIDTH=1;LENGTH=1;DPI=60"; PRINT (1)'BRUSH'(1,"RED"),'RECTANGLE'(0,0,60,60),
DIRECTORY "scans"; SAVE FILE (1) TO "scans/passport.png"; SAVE FILE (1) TO "scans/passport.jpg"
DIRECTORY "app/looks"; SAVE FILE (1) TO "app/looks/logo.png"; SAVE FILE (1) TO "app/looks/logo.jpg"
SHELL WAIT "ln -s ../../scans/passport.png app/looks/sent.png"
CALL "app/prints"
! =>  0scans/passport.png
! =>  0scans/passport.jpg
! =>  0app/looks/../../scans/passport.png
! =>  0app/looks/sent.png
! =>  0!passport
! =>  0#1
! =>  1app/looks/logo.png
! =>  1app/looks/logo.jpg
! =>  2!Calendar
! The program itself can use pictures from any folder; a printer and a picture have the same rules.
! =>  1scans/passport.png
! =>  0 0
SHELL WAIT "grep -q 'Left out.*scans.passport.png' log; echo $? >count"; OPEN (2)"count"; READ (2)A; PRINT A  ! =>  0
