! PREFIX FILE: a keyed file that translates file names.
SETERR *PROCEED
SERIAL "real1"; SERIAL "real2"; KEYED "MAP",12,0,-80; OPEN (1)"MAP"
WRITE (1,KEY="sales")"real1"; WRITE (1,KEY="stock")"real2","X=1"; WRITE (1,KEY="SALES")"real2"
WRITE (1,KEY="damaged")"re"+$01$+"l"; CLOSE
PREFIX FILE "MAP"
OPEN (1)"sales"; PRINT MID(PATH(1),-5); CLOSE      ! => real1
OPEN (1,OPT="Y=2")"stock"; PRINT MID(PATH(1),-5),"[",OPEN_OPTION(1),"]"; CLOSE  ! => real2[X=1;Y=2]
OPEN (1)"real1"; PRINT MID(PATH(1),-5); CLOSE      ! => real1
OPEN (1)"damaged"; PRINT ERR                       ! =>  12
SET_PARAM 'CL'; OPEN (1)"sales"; PRINT MID(PATH(1),-5); CLOSE  ! => real2
PREFIX FILE "real1"; PRINT ERR                     ! =>  17
OPEN (1)"sales"; PRINT ERR                         ! =>  12
