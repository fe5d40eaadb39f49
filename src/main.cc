// The interpreter as a program of its own.
int main() { return 0; }
