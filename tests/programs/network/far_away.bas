! Half a second away a form is filled and read at once. What is refused is told later with 'TU', and else at its statement.
SHELL WAIT "yes '' | head -2 | VLTTERM=stream VLT_DELAY=500 VLTSSH=$VLT_ROOT/tests/far_away $VLT_BUILD/vltwin ssh://me@here/$PWD/form"
! => 20 210 1
! => refused 65 later
! => 1
! => refused 65 as it is removed
