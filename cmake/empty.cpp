// Lets a floor be built before it has sources of its own.
