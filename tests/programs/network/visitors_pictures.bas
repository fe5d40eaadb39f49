! Security: a user at a port gets the pictures that the program shows, but no other file that the user names.
! beside: python3 client.py
! beside => app/logo.png: a picture
! beside => passport.png: nothing
! beside => app/list.png: nothing
OPEN (1)"*bitmap*;WIDTH=1;LENGTH=1;DPI=60"; SAVE FILE (1) TO "app/logo.png"; SAVE FILE (1) TO "passport.png"; CLOSE (1)
! Pictures that the program draws for other users aren't available either.
OPEN (2)"*bitmap*;WIDTH=1;LENGTH=1;DPI=60"
SHELL WAIT "echo 'Name,Wage' >app/list.png"
CALL "app/serves"; PRINT "over"                             ! => over
