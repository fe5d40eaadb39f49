// Linked to the whole of one room and the rooms that it may use: what else it calls is missing then.
int main() {}
