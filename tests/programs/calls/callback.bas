! Functions of a loaded library can call the interpreter.
A=7; PRINT 1+LIBRARY(ENV("VLT_BUILD")+"/tests/libuser_library.so","CallBack") ! =>  43
