! Converting values to the fields of a record and back.
SETERR *PROCEED; PRECISION 3
OPEN (1,SIZ=2000)"*MEMORY*"
! Without a separator, fields contain their own length.
WRITE (1)SEP=*,"",5,-129,1.25; GOSUB SHOW  ! => 00810582FF7F91027D
WRITE (1)SEP=*,PAD("x",200); R$=READ_RECORD(1,IND=0); PRINT HEX(R$(1,4)),LEN(R$)  ! => F200C878 203
REMOVE (1,IND=0)
WRITE (1)"ab",SEP=",","c",SEP=*,"d"; READ (1,IND=0)A$,SEP=",",B$,SEP=*,C$
PRINT A$,B$,C$                       ! => abcd
REMOVE (1,IND=0)

! Formats
WRITE (1)1.5:[NUM(3,2)],12.345:[NUM(3,2)]; GOSUB SHOW  ! => 313530323334
WRITE (1)-12:[SGN(4)],12:[SGN(4)]; GOSUB SHOW  ! => 3031322D3031322B
WRITE (1)"AB":[CHR(5)],7:[CHR(5)],"ABCDEFG":[LEN(3)]; GOSUB SHOW  ! => 41422020202020202037414243
WRITE (1)-2:[BIN(2)],65534:[INT(2)]; GOSUB SHOW  ! => FFFEFFFE
WRITE (1)12.5:[DEC(8,2)],-1:[DEC(6)]; GOSUB SHOW  ! => 20202031322E3530202020202D31
WRITE (1)"a"+$22$+"b":[STR(",")],"x":[STR(",")]; GOSUB SHOW  ! => 2261222262222C2278222C
WRITE (1)12.678:[CHR(4)],-12.678:[CHR(5)]; GOSUB SHOW  ! => 31322E372D31322E37
WRITE (1)12345:[DEC(4,2)]; PRINT ERR  ! =>  43
WRITE (1)1:[BIN(9)]; PRINT ERR       ! =>  46

! Reading the same formats
R$=$FFFEFFFE$+"015007-  text  "+$2261222262222C$+"end"
WRITE RECORD (1)R$
READ (1,IND=0)A:[BIN(2,1)],B:[INT(2,1)],C:[NUM(4,2)],D:[SGN(3)],*:[LEN(1)],E$:[CHR(7)],F$:[STR(",")],G$:[LEN("")]
PRINT A,B,C,D,"[",E$,"]",F$,"|",G$   ! => -0.2 6553.4 1.5-7[ text]a"b|end
READ (1,IND=0)A:[BIN(7)]; PRINT ERR  ! =>  46
READ_DATA FROM "AB,1234,5" TO A$:[CHR(9,SEP=",")],N:[NUM(9,2,SEP=",")],M; PRINT A$,N,M  ! => AB 12.34 5

! The last byte of a number can be zero, like those that fill up a record.
REMOVE (1,IND=0); WRITE (1)"a",-256:[BIN(2)]; READ (1,IND=0)A$,N:[BIN(2)]
REMOVE (1,IND=0); WRITE (1)SEP=*,2.56; READ (1,IND=0)SEP=*,M
DIM L$:"SUM:I(4)"; L.SUM=-512; R$=L$,L$=R$; PRINT N,M,L.SUM  ! => -256 2.56-512

! A mask after the format, and a format that only other statements use
REMOVE (1,IND=0); WRITE (1)1234.5:[LEN(9)]:"#,##0.00","a":"AAA"; GOSUB SHOW  ! => 20312C3233342E3530618A

! A number with more decimals than the precision is rounded in the record, if the program sets this.
N=2/3; PRECISION 1; WRITE (1)N; GOSUB SHOW   ! => 302E3636378A
SET_PARAM 'RS'; WRITE (1)N; GOSUB SHOW; SET_PARAM 'RS'=0; PRECISION 3  ! => 302E378A

! The whole record as one string
WRITE RECORD (1)"a","b"; PRINT ERR   ! =>  81

! More variables than fields, arrays, nested lists
DIM M[3]
READ_DATA FROM "a,5,,7,8,9",SEP="," TO A$,N,*,IOL=LIST
PRINT A$,N,M[1],M[2],M[3],"[",Z$,"]"  ! => a 5 7 8 9[]

! These fields have a decimal point in every country.
SET_PARAM 'DP'=44,'TH'=46,'!D'
READ_DATA FROM " 1234.50 1234,50" TO N:[DEC(8,2)],M:[DEC(8,2)]; PRINT N,M  ! =>  1234,5 1234,5
END
SHOW: PRINT HEX(READ_RECORD(1,IND=0)); REMOVE (1,IND=0); RETURN
LIST: IOLIST M{1:3},Z$
