! A program's amounts stay the same in fields and cells of another machine, whichever of the two has commas in numbers.
SHELL WAIT "./all_ways"
! => same with point there, point here
! => same with point there, comma here
! => same with comma there, point here
! => same with comma there, comma here
! =>  1234,56  1234,56  1,234  1234,56  1,234
