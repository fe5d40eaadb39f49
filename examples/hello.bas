! Prints a line: ./run examples/hello.bas
PRINT "Hello, world"
