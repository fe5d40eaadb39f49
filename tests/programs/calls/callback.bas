! Code that a program has loaded can call the interpreter back.
A=7; PRINT 1+LIBRARY(ENV("VLT_BUILD")+"/tests/libuser_library.so","CallBack") ! =>  43
