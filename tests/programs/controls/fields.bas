! terminals: script window remote
! Input fields, with and without masks.
SETERR *PROCEED
MULTI_LINE 40,@(0,0,20,1)
MULTI_LINE WRITE 40,"abc"; MULTI_LINE READ 40,A$; PRINT A$   ! => abc
MULTI_LINE WRITE 40,12.5; MULTI_LINE READ 40,A$; PRINT A$    ! => 12.5
MULTI_LINE READ 40,N; PRINT ERR                              ! =>  26
MULTI_LINE FIND 40,1,A$; PRINT ERR                           ! =>  26
MULTI_LINE 41,@(0,1,20,1),FORMAT="00-00-0000"
MULTI_LINE WRITE 41,"31122026"; MULTI_LINE READ 41,A$; PRINT A$ ! => 31122026
MULTI_LINE 42,@(0,2,20,1),FORMAT="##0.00"
MULTI_LINE WRITE 42,"12.5"; MULTI_LINE READ 42,A$; PRINT A$  ! => 12.50
MULTI_LINE WRITE 42,"-0"; MULTI_LINE READ 42,A$; PRINT LEN(A$) ! =>  0
MULTI_LINE 43,@(0,3,20,1),OPT="T",EMPTY="Name or town"
MULTI_LINE READ 43,A$; PRINT LEN(A$)                         ! =>  0
MULTI_LINE WRITE 43,"ab  "; MULTI_LINE READ 43,A$; PRINT LEN(A$) ! =>  2

! Lines in a field end with a line feed, also if the program writes other line ends.
MULTI_LINE 46,@(40,0,20,3); MULTI_LINE WRITE 46,"a"+$0D0A$+"b"; MULTI_LINE READ 46,A$; PRINT LEN(A$),A$(1,1)+A$(3) ! =>  3ab

! An invalid format leaves the field unchanged.
C=44; MULTI_LINE 44,@(0,4,20,1); MULTI_LINE WRITE 44,"ab"
C'Fmt$=DIM(21,"#"); PRINT ERR                                ! =>  46
MULTI_LINE WRITE 44,"cd"; PRINT C'Value$                     ! => cd

! A field that is narrower than its scroll bar
MULTI_LINE 45,@(0,5,1,3); MULTI_LINE WRITE 45,"ab cd efg"; WAIT 0.1; C=45; PRINT C'Value$ ! => ab cd efg

! Reading into a part of a string, as older programs store their records
REC$=DIM(30,"."); MULTI_LINE WRITE 40,"Miller"; MULTI_LINE READ 40,REC$(11,10); PRINT REC$ ! => ..........Miller    ..........
