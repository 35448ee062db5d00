using Kestrix.GameHost.Fake;
using MongoDB.Bson;

namespace GameHost.Tests.Local;

/// <summary>A program that writes its store as fast as it can, until it is killed.</summary>
static class StoreVictim {
    public const int Records = 200;

    public static void Run(string file) {
        var store = new LocalStore(null!, file);
        for (int state = 1; ; state++) {
            for (int i = 0; i < Records; i++) {
                var record = new BsonDocument { { "_id", $"{i}" }, { "state", state }, { "filling", new string('x', 500) } };
                store.SaveEntity(i % 2 == 0 ? "entities" : "account", $"{i}", record);
            }
            store.Flush();
            Console.WriteLine(state);
        }
    }
}
