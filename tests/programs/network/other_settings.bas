! Amounts in fields and cells on another machine keep their values, whichever of the two machines uses decimal commas.
SHELL WAIT "./all_ways"
! => same with point there, point here
! => same with point there, comma here
! => same with comma there, point here
! => same with comma there, comma here
! =>  1234,56  1234,56  1,234  1234,56  1,234
