! A program that a partner calls fails: the caller gets its error and its arguments, as from a program of its own. Nothing
! remains that only the caller could clean up, and the service reports where the error occurred.
! beside: exec "$VLT_BUILD/vltwin" "-A:[tcp];$PORT" public 2>reports
HQ$="[tcp]127.0.0.1;"+ENV("PORT"); KEYED "public/stock",5,0,-60,OPT="1"
OPEN (1,TIM=20)HQ$; CLOSE (1); PROCESS SERVER "HQ" OPEN HQ$
DIM S$[1]; FOR I=0 TO 3; FOR J=0 TO 1
N=1.5; A$="x"; DIM B[3],C$[1:2]; B[1]=7; DIM R$:"NO:C(4),SUM:N(9)"; R.SUM=10; E=0
CALL TBL(J,"public/","[rpc:HQ]")+"changes",TBL(I,0,1,-3,42),N,A$,B{ALL},C$[ALL],R$,ERR=FAILED
GOTO SHOW
FAILED: E=ERR
SHOW: S$[J]=STR(E)+" "+STR(N)+" "+HEX(A$)+" "+STR(B[2])+" "+C$[1]+" "+R$
NEXT J; PRINT S$[0],S$[1]=S$[0]; NEXT I
! => 0 1.75 7800FF 14 one new      3.33 1
! => 40 1.75 7800FF 14 one new      3.33 1
! => -3 1.75 7800FF 14 one new      3.33 1
! => 42 1.75 7800FF 14 one new      3.33 1
! Other programs can lock the record immediately, and the next call opens the file again.
SETERR *PROCEED; OPEN (1)"public/stock"; WRITE (1,KEY="nut")50
CALL "[rpc:HQ]take","nut",80,1; PRINT ERR; GOSUB LOOK       ! =>  42
! =>  50
CALL "[rpc:HQ]take","nut",8,0; PRINT ERR; GOSUB LOOK        ! =>  40
! =>  50
CALL "[rpc:HQ]take","nut",8,1; GOSUB LOOK                   ! =>  42
! A file that another call has left open stays open. The locks of the failed call are released.
CALL "[rpc:HQ]opens"; CALL "[rpc:HQ]uses",42; PRINT ERR; GOSUB LOOK ! =>  42
! =>  42
CLOSE (1); CALL "[rpc:HQ]uses",45; PRINT ERR; OPEN (1,RETRY=0)"public/stock"; PRINT KEF(1) ! =>  45
! => nut
! So is a record if an earlier call had locked another one in the same file.
WRITE (1,KEY="peg")9; CALL "[rpc:HQ]locks","peg",0; CALL "[rpc:HQ]locks","nut",46; PRINT ERR; GOSUB LOOK ! =>  46
! =>  42
! Records that the partner has locked through its own channel stay locked.
OPEN (5)"[rpc:HQ]stock"; EXTRACT (5,KEY="nut")S; CALL "[rpc:HQ]take","saw",1,1; PRINT ERR ! =>  11
GOSUB LOOK; WRITE (5)7; GOSUB LOOK                          ! => -1
! =>  7
! The transaction of a program that fails is rolled back.
CALL "[rpc:HQ]books"; PRINT ERR; GOSUB LOOK                 ! =>  8
! =>  7
! A file with changes in an open transaction of an earlier call is closed when the transaction has ended.
CALL "[rpc:HQ]begins"; CALL "[rpc:HQ]adds"; PRINT ERR       ! =>  7
CALL "[rpc:HQ]undoes"; CALL "[rpc:HQ]adds"; PRINT ERR,KEL(1) ! =>  7saw
! A transaction that follows the one of an earlier call is rolled back, too.
CALL "[rpc:HQ]begins"; CALL "[rpc:HQ]renews"; PRINT ERR; GOSUB LOOK ! =>  9
! =>  7
! The partner's file names are relative to the service's folder, also after a program has changed its folder.
CALL "[rpc:HQ]goes"; CALL "[rpc:HQ]uses",44; PRINT ERR; OPEN (6)"[rpc:HQ]stock"; PRINT KEF(6) ! =>  44
! => nut
OPEN (7)"public/../reports"; READ (7)A$; READ (7)B$; PRINT A$; PRINT MID(B$,POS("changes"=B$)) ! => Division by zero or overflow
! => changes: 0050 X=1/0
CALL "[rpc:HQ]reads","7"+$0A$+"all is well"+$1B$; SHELL WAIT "grep well reports | cat -v" ! => "7 all is well " is not a number
END
LOOK: S=-1; EXTRACT (1,KEY="nut",RETRY=0)S; PRINT S; READ (1,KEY="nut")S; RETURN
