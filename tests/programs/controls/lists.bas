! terminals: script window remote
! Lists: items, selection, and finding items by their text.
SETERR *PROCEED
LIST_BOX 30,@(0,0,20,5)
LIST_BOX LOAD 30,"A|B|C|"
LIST_BOX FIND 30,2,A$; PRINT A$                    ! => B
C=30; PRINT C'ScrollWheel                          ! =>  1
LIST_BOX READ 30,N; PRINT N                        ! =>  0
LIST_BOX READ 30,A$; PRINT ERR                     ! =>  11
LIST_BOX WRITE 30,"b"
LIST_BOX READ 30,A$; PRINT A$                      ! => B
LIST_BOX READ 30,N,K$; PRINT N,ASC(K$)             ! =>  2 0
LIST_BOX WRITE 30,"Z"; PRINT ERR                   ! =>  11
LIST_BOX LOAD 30,2,"X"
LIST_BOX FIND 30,3,A$; PRINT A$                    ! => B
LIST_BOX READ 30,N; PRINT N                        ! =>  3
LIST_BOX LOAD 30,2,*
LIST_BOX FIND 30,2,A$; PRINT A$                    ! => B
LIST_BOX LOAD 30,9,*; PRINT ERR                    ! =>  11
LIST_BOX LOAD 30,0,"end"; LIST_BOX FIND 30,4,A$; LIST_BOX LOAD 30,4,*; PRINT A$ ! => end
LIST_BOX WRITE 30,0; LIST_BOX READ 30,N; PRINT N   ! =>  0
! DOM= belongs to the file, not to the list in its arguments: a program that retries with the next number would never end.
DEF ERR=0; OPEN (1)"*memory*"; WRITE (1,KEY="a",DOM=*END)C'Value$
PRINT ERR; CLOSE (1)                               ! =>  11

! Several selected items
LIST_BOX 31,@(20,0,20,5),OPT="#"
LIST_BOX LOAD 31,"A|B|C|"; LIST_BOX WRITE 31,"A|C|"
LIST_BOX READ 31,A$; LIST_BOX READ 31,N; PRINT A$,N ! => A|C| 2
LIST_BOX WRITE 31,-1; LIST_BOX READ 31,A$; PRINT A$ ! => C|

! Loading from an array, and a table of codes
DIM L$[1:4]; L$[1]="one"; L$[3]="three"
DROP_BOX 32,@(40,0,20,30),TBL="xyz"
DROP_BOX LOAD 32,L${ALL}
DROP_BOX WRITE 32,"z"; DROP_BOX READ 32,N; PRINT N  ! =>  3
DROP_BOX WRITE 32,1; DROP_BOX READ 32,A$; PRINT A$  ! => x
LIST_BOX 36,@(60,0,15,5),OPT="#",TBL="xyz"; LIST_BOX LOAD 36,"one|two|three|"; C=36
LIST_BOX WRITE 36,"xz"; PRINT C'Value$,C'Value      ! => xz 2
LIST_BOX WRITE 36,"yo"; PRINT ERR,C'Value$          ! =>  11xz
C'TblWidth=0; C'Tbl$="first,second,"; LIST_BOX WRITE 36,"second,"; PRINT C'Value$ ! => second,

! Invalid statements
LIST_BOX 30,@(0,0,20,5); PRINT ERR                 ! =>  65
LIST_BOX 0,@(0,0,20,5); PRINT ERR                  ! =>  41
LIST_BOX 32001,@(0,0,20,5); PRINT ERR              ! =>  41
LIST_BOX 33,@(0,20,10,10); PRINT ERR               ! =>  29
LIST_BOX READ 99,A$; PRINT ERR                     ! =>  65

! Columns with headings, sorted by their type
C=34; LIST_BOX 34,@(0,8,40,8),OPT="r",SEP=",",FORMAT="[Name]20 [Due]DMY10 [Sum]RN8"
PRINT C'Fmt$,C'CtlName$                            ! => [Name]L20 [Due]LDMY10 [Sum]RN8 LIST_VIEW
LIST_BOX LOAD 34,"Nut,01/01/05,12|Bolt,02/01/99,(5)|Pin,03/feb/99,3.5|"
LIST_BOX LOAD 34,0,"None"; C'Sort=2; LIST_BOX FIND 34,1,A$; LIST_BOX LOAD 34,1,*; PRINT A$ ! => None
C'Sort=2; LIST_BOX FIND 34,1,A$; PRINT A$          ! => Bolt,02/01/99,(5)
C'Sort=-3; LIST_BOX FIND 34,1,A$; PRINT A$         ! => Nut,01/01/05,12
LIST_BOX LOAD 34,0,"Cap,04/04/04,99"; LIST_BOX FIND 34,1,A$; PRINT A$ ! => Cap,04/04/04,99
C'Sort=4; PRINT ERR                                ! =>  41
X=1/0; C'Sort=-2147483648; PRINT ERR               ! =>  41

! A list with a field in which users can also type
VARDROP_BOX 35,@(0,16,20,5); VARDROP_BOX LOAD 35,"red|green|"
VARDROP_BOX WRITE 35,"GREEN"; VARDROP_BOX READ 35,N; VARDROP_BOX READ 35,A$; PRINT N,A$ ! =>  2GREEN
VARDROP_BOX WRITE 35,"blue"; VARDROP_BOX READ 35,N; VARDROP_BOX READ 35,A$; PRINT N,A$ ! =>  0blue
VARDROP_BOX WRITE 35,1; C=35; PRINT C'Value$,C'ItemCount,C'CtlName$ ! => red 2VARDROP_BOX

! Replacing a row, more than 32,767 items, and a number that is an item's number, not its text
LIST_BOX 37,@(0,12,30,3),OPT="r",FORMAT="[Name]20"; C=37; LIST_BOX LOAD 37,"Adams|Baker|Clark|"
LIST_BOX LOAD 37,-1,"Dumont"; LIST_BOX FIND 37,1,A$; PRINT C'ItemCount,A$ ! =>  3Dumont
DIM M$[1:40000]; FOR I=1 TO 40000; M$[I]=STR(I); NEXT
LIST_BOX LOAD 30,M${ALL}; LIST_BOX LOAD 30,35000,*; LIST_BOX FIND 30,39999,A$; PRINT A$ ! => 40000
DROP_BOX LOAD 32,"A|B|1.5|"; DROP_BOX WRITE 32,1.5; DROP_BOX READ 32,N; PRINT N ! =>  2
LIST_BOX READ 37,A$; PRINT MSG(ERR)                ! => Nothing is selected in this list
