PRINT "Hello, world"
