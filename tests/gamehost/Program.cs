using GameHost.Tests.Local;

// The tests run without this. One of them starts the program by itself, with the file of a store.
StoreVictim.Run(args[0]);
