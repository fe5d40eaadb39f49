! terminals: script window remote
! Trees: nested items by number and by path.
SETERR *PROCEED
C=32; LIST_BOX 32,@(0,0,30,8),OPT="e",SEP=";"
LIST_BOX LOAD 32,0,"A;B;C"; LIST_BOX LOAD 32,0,"A;D"
LIST_BOX FIND 32,3,A$; PRINT A$                    ! => A;B;C
LIST_BOX FIND 32,4,A$; PRINT A$                    ! => A;D
LIST_BOX WRITE 32,"A;X"; PRINT ERR                 ! =>  11
LIST_BOX WRITE 32,"A;D"; LIST_BOX READ 32,N; LIST_BOX READ 32,A$; PRINT N,A$ ! =>  4A;D
LIST_BOX WRITE 32,0; LIST_BOX READ 32,N; PRINT N   ! =>  0
LIST_BOX LOAD 32,N,*; PRINT ERR,C'ItemCount        ! =>  11 4

! Inserting items: before all others, after an item, or at an impossible path
LIST_BOX LOAD 32,"b|a;2|a;10|a;1|c|"; C'Item=2
PRINT C'ItemCount,C'ItemText$,C'CtlName$           ! =>  6a;1TREE_VIEW
LIST_BOX LOAD 32,5,"a;new"; C'Item=5; PRINT C'ItemText$ ! => a;new
LIST_BOX LOAD 32,3,"b;new"; PRINT ERR              ! =>  11
LIST_BOX LOAD 32,2,*; PRINT C'ItemCount            ! =>  6

! Items are renamed, and moved with all their children, but never into themselves.
C'Item=1; C'ItemText$="z"; C'Item=2; PRINT C'ItemText$ ! => z;10
C'Item=1; C'ItemText$="c;d;z"; PRINT ERR,C'ItemCount ! =>  11 7
C'Item=1; PRINT C'ItemText$,C'Children             ! => b 0
C'Item=5; C'ItemText$="c;d;z;more"; PRINT ERR      ! =>  11
LIST_BOX WRITE 32,"c;d;z;2"; C'Item=C'SelectItem; C'ItemTag$="two"
C'PrefixData=2; PRINT C'ItemText$                  ! => {;0;two}c;d;z;2
C'Item=9; N=C'Children; PRINT ERR                  ! =>  11

! The state of a check box is passed to its children and parents.
C=33; LIST_BOX 33,@(30,0,30,8),OPT="e!q",SEP="/"
C'StateBitmaps$="!Left|!Right|!Up"; C'CascadeState=3; C'AutoState=4; PRINT ERR ! =>  41
LIST_BOX LOAD 33,"{;1}top|{;1}top/second|{;2}top/first|"
C'Item=1; PRINT C'ItemState                        ! =>  3
C'Item=3; C'ItemState=1; C'Item=1; PRINT C'ItemState ! =>  1
C'SelectStateMask=1; PRINT C'SelectCount,C'SelectedChildren ! =>  3 2
C'SelectIndex=2; N=C'SelectItem; C'Item=N; PRINT C'ItemState,N>1 ! =>  1 1
C'SelectIndex=9; PRINT C'SelectItem                ! =>  0
LIST_BOX READ 33,A$; PRINT A$                      ! => top|top/second|top/first|
C'Expanded=1; PRINT C'Expanded                     ! =>  1
