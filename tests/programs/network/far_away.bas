! Half a second of latency: a form is filled and read without delay. With 'TU', errors are reported later.
SHELL WAIT "yes '' | head -2 | VLTTERM=stream VLT_DELAY=500 VLTSSH=$VLT_ROOT/tests/far_away $VLT_BUILD/vltwin ssh://me@here/$PWD/form"
! => 20 210 1
! => refused 65 later
! => 1
! => refused 65 as it is removed
