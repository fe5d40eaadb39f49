! At the end of a key, $FF$ comes after all letters, also if the key ignores case. Within a name it is the letter ÿ.
DIM SHOWN$[4]
FOR F=0 TO 2
K=1; LETTERS$="C"; GOSUB TRY
K=2; LETTERS$="CT"; GOSUB TRY
K=3; LETTERS$="L"; GOSUB TRY
K=4; LETTERS$="CTD"; GOSUB TRY
NEXT F
END

TRY: F$="names"+STR(F)+LETTERS$
KEYED F$,[1:1:20:LETTERS$],[1:1:20:LETTERS$],0,-100,OPT=STR(F)
OPEN (1)F$; RESTORE NAMES
FOR I=1 TO 11; READ_DATA N$; WRITE (1)N$; NEXT I
FOR KEY_NUMBER=0 TO 1
HIGH$=$FF$,LOW$=""; IF K=4 THEN HIGH$="",LOW$=$FF$
R$=""
SELECT N$ FROM 1,KNO=KEY_NUMBER BEGIN "m"+LOW$ END "m"+HIGH$; R$=R$+N$+" "; NEXT RECORD
SELECT N$ FROM 1,KNO=KEY_NUMBER BEGIN "l'haÿ"+LOW$ END "l'haÿ"+HIGH$; R$=R$+"- "+N$+" "; NEXT RECORD
SELECT N$ FROM 1,KNO=KEY_NUMBER BEGIN "L'Haÿ-les-Roses" END "L'Haÿ-les-Roses"; R$=R$+"= "+N$+" "; NEXT RECORD
READ (1,KNO=KEY_NUMBER,KEY="m"+$FF$,DOM=*NEXT)N$
READ (1)N$; R$=R$+"> "+N$+" "
READ (1,KEY="Louÿ")N$; R$=R$+N$
IF F=0 AND KEY_NUMBER=0 THEN SHOWN$[K]=R$; PRINT LETTERS$,": ",R$
IF R$<>SHOWN$[K] THEN PRINT "Format ",F,", key ",KEY_NUMBER,": ",R$
NEXT KEY_NUMBER
CLOSE (1); RETURN
NAMES: DATA "Adams","L'Haÿ-les-Roses","L'Hazard","Louÿ","Mills","Möller","Müller","Myers","Mzali","Nagel","Szabo"
! => C: Mills Myers Mzali Möller Müller - L'Haÿ-les-Roses = L'Haÿ-les-Roses > Nagel Louÿ
! => CT: Mills Möller Müller Myers Mzali - L'Haÿ-les-Roses - L'Hazard = L'Haÿ-les-Roses > Nagel Louÿ
! => L: Mills Myers Mzali Möller Müller - L'Haÿ-les-Roses = L'Haÿ-les-Roses > Nagel Louÿ
! => CTD: Mzali Myers Müller Möller Mills - L'Hazard - L'Haÿ-les-Roses = L'Haÿ-les-Roses > Mzali Louÿ
