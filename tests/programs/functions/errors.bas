! ERR= in functions, and the information about the last error.
SET_PARAM 'D0'
PRINT MOD(7,0) ! =>  0
PRINT MOD(7,0,ERR=M1)
M1: PRINT ERR ! =>  40
SET_PARAM -'D0'
PRINT MID("ABCDEF",5,9) ! => EF
PRINT MID("ABCDEF",5,9,ERR=M2)
M2: PRINT ERR ! =>  47
PRINT STR(12345:"###.##","many") ! => many
PRINT STR(12345:"###.##",ERR=M3)
M3: PRINT ERR ! =>  43

! ERR= of a function holds for all functions in its arguments, not for others in the statement.
PRINT MAX(SQR(-1),2,ERR=M4)
M4: PRINT "around",ERR ! => around 40
SETERR M5
PRINT SQR(-1)+MOD(1,1,ERR=WRONG)
M5: PRINT "outside" ! => outside

! Expressions in strings
DEF ERR=0
A=EVAL_NUM("1/0",7)
PRINT A,ERR ! =>  7 0
A=EVAL_NUM("1+",7,ERR=M6)
M6: PRINT A,ERR ! =>  7 20
A=EVAL_NUM("1;A=9",7,ERR=M9)
M9: PRINT A,ERR ! =>  7 20
B$="ab"
PRINT EVAL_STR("B$+B$"),EVAL_NUM("LEN(B$)*2") ! => abab 4
PRINT EVAL_NUM("B$",ERR=M7)
M7: PRINT ERR ! =>  20

! The last error
SETERR M8
ESCAPE 12
M8: PRINT ERR(12,11,12),ERR("erx"),"<"+ERR("nosuch")+">" ! =>  3 120000<>
PRINT ERR("*") ! => Err,Erx,Ret,OSerr,Program,EntryPoint,Stno,Obj,Method,Lfa,Lfo,LastPath,LastKey,
KEYED "file",6,0,-50
OPEN (1)"file"
SETERR NO_RECORD
READ (1,KEY="C00017")A$
NO_RECORD: MISSED$=ERR("LastKey")
SETERR OTHER ! whose cause has no key
ESCAPE LEN("nothing"+" of a")-1
OTHER: PRINT MISSED$,ERR,"<"+ERR("LastKey")+">" ! => C00017 11<>

! A branch to a missing label is an error of its own.
SETERR M10
EXECUTE "A=1/0",ERR=MISSING
M10: PRINT ERR ! =>  55

! If the memory is used up, a program can do nothing more, but it can end.
SETERR *PROCEED
B$=DIM(40000000)
PRINT "not shown"
WRONG: END
