! Dates and times
PRINT JUL(2000,2,29),JUL("02/29/00") ! =>  11016 11016
PRINT JUL(1900,2,29,ERR=D1)
D1: PRINT ERR ! =>  35
PRINT DTE(11016:"DD.MM.YYYY") ! => 29.02.2000
PRINT DTE(11016.5,*:"%Dl %Ms %H:%mz %P") ! => Tuesday Feb 12:00 PM
PRINT DTE(11016,8.75:"%h:%mz:%sz") ! => 8:45:00
! A time is rounded down to the running second, and no day ends early. A time that was stored with few decimals, or
! truncated as TIM is, stands for the full second.
PRECISION 8
DATA 8.016583,23.9999,23.999999,8.3333,8.33333,8.66667,8.33,8.016666,.99999999,24
FOR I=1 TO 10; READ_DATA T; PRINT DTE(11016,T:"%Hz:%mz:%sz "),; NEXT; PRINT ""
! => 08:00:59 23:59:59 23:59:59 08:20:00 08:20:00 08:40:00 08:19:48 08:01:00 01:00:00 24:00:00
PRECISION 2
! A date in a string is used as it is, also if its value is 0, which otherwise means today.
DATEMASK "MM/DD/YYYY"
PRINT JUL("01/01/1970"),DTE("01/01/1970") ! =>  001/01/1970
DATEMASK
SET_PARAM 'BY'=0
PRINT JUL(1970,1,1) ! =>  2440588
PRINT "<"+DTE(-1)+">" ! => <>
SET_PARAM 'BY'=1970

SETDATE "12/31/99"
SETTIME 24
PRINT DAY ! => 01/01/00
DATEMASK "AAMMDD"
PRINT DAY,DTE(JUL("A00101")) ! => A00101A00101
DATEMASK READ A$
PRINT A$ ! => AAMMDD
DATEMASK
SETTIME 12.5
PRINT INT(TIM*10) ! =>  125
SETTIME 25,ERR=D2
D2: PRINT ERR ! =>  41
SETDATE "13/01/99",ERR=D3
D3: PRINT ERR ! =>  35

DEF DTE(DIM(46,","))
PRINT "<"+DTE(1:"%Ml")+">" ! => <>
DEF DTE("")
PRINT DTE(1:"%Ml") ! => January
SETERR D4
DEF DTE("a,b")
D4: PRINT ERR ! =>  35
