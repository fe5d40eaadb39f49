! terminals: window remote
! Copying selected text or a word, and pasting: a line end is Enter, from whichever system it comes.
! user: paste lines.txt
! user: type c
! user: key Enter
! user: drag 2,1 6,2
! user: key Ctrl+Shift+C
! user: key Enter
! user: double 10,1
! user: key Ctrl+Shift+C
! user: key Enter
PRINT 'CS',@(0,1),"  Adams & Sons",  ! =>   Adams & Sons
PRINT @(0,2),"  B",@(0,5),             ! =>   B
INPUT C$; INPUT D$; INPUT E$
INPUT A$; CLIP_BOARD READ A$
INPUT B$; CLIP_BOARD READ B$
PRINT 'CS',REPLACE(A$,$0D0A$,"/"),REPLACE(B$,$0D0A$,"/"),C$,D$,E$  ! => Adams/B/Sons/abdc
