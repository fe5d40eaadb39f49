! Repairing older files in which a byte has been changed. A slot has 27 bytes.
KEYED "A",4,0,20,OPT="0"; OPEN (1)"A"
WRITE (1,KEY="AB")"xy"; WRITE (1,KEY="AC")"xz"; CLOSE (1)
OPEN (1,RECORD_SIZE=1)"A"; WRITE RECORD (1,IND=2560+27+2)"B"; CLOSE (1)
OPEN (1)"A"; KEYED LOAD (1,KNO=0)
! => Duplicate key found at index 1
! => Done - loaded key number 0 with 2 keys
CLOSE (1)

! The old value of key 1 is missing in the index: a user would be asked, but here it is repaired.
KEYED "B",4,[1:1:2],0,20,OPT="0"; OPEN (1)"B"
WRITE (1,KEY="AB")"xy"; CLOSE (1)
OPEN (1,RECORD_SIZE=1)"B"; WRITE RECORD (1,IND=4608+4+7)"q"; CLOSE (1)
OPEN (1)"B"; READ (1,KEY="AB")R$; PRINT R$       ! => qy
WRITE (1,KEY="AB")"ab"
READ (1,KNO=1,KEY="ab")R$; PRINT R$              ! => ab
KEYED LOAD (1,KNO=1)                             ! => Done - loaded key number 1 with 1 keys
