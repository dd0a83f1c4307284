// Linked with one room, whole, and the rooms below it: nothing may be missing.
int main() {}
