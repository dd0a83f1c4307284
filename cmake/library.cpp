// The library is made of the floors alone; a shared library wants one source of its own.
