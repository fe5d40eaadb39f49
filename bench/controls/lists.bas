PRECISION 4
DIM R$[1:100000]
FOR I=1 TO 100000; R$[I]=STR(I)+"|Customer "+STR(I)+"|Town|"+STR(MOD(I*7,1000)); NEXT
LIST_BOX 1,@(0,0,78,20),OPT="r",SEP="|",FORMAT="[No]10 [Name]25 [Town]20 [Limit]10N"; C=1
WAIT .01; T=TIMER(0)
LIST_BOX LOAD 1,R${ALL}; WAIT 0
PRINT @(0,21),"load",TIMER(0)
FOR I=1 TO 100; C'CurrentItem=I*500; WAIT 0; NEXT
PRINT "step",TIMER(0)/100
C'Sort=4; PRINT "sort",TIMER(0)
DIM S$[1:100]
FOR I=1 TO 100; S$[I]=R$[I]; NEXT
LIST_BOX LOAD 1,S${ALL}; WAIT 0; T=TIMER(0)
FOR I=1 TO 100; C'CurrentItem=I; WAIT 0; NEXT
PRINT "small step",TIMER(0)/100
LIST_BOX REMOVE 1
LIST_BOX 2,@(0,0,40,20),OPT="e",SEP="/"; LIST_BOX 3,@(40,0,38,20),OPT="e",SEP="/"; C=3
! Repeated, since only the best time counts: the first access to new memory can take longer than everything else.
FOR K=1 TO 4
LIST_BOX LOAD 2,""; LIST_BOX LOAD 3,""; WAIT .01; T=TIMER(0)
FOR I=1 TO 10000; LIST_BOX LOAD 2,0,R$[MOD(I*7919,100000)+1]; NEXT
PRINT "small tree",TIMER(0)
FOR I=1 TO 100000; LIST_BOX LOAD 3,0,R$[MOD(I*7919,100000)+1]; NEXT
PRINT "tree",TIMER(0)
NEXT
FOR I=1 TO 100000; C'Item=I; A$=C'ItemText$; LIST_BOX LOAD 3,1,"new"; NEXT
PRINT "text",TIMER(0)
