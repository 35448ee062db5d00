/*
 * Checks that values which the entity classes cannot read survive in the stored document while the
 * entity is loaded, changed and saved. The test saves a hoard, edits its document by hand so that
 * it has an unknown field and a value of the wrong type, loads it again and moves chests about.
 * After each round of saves it compares the document with what each chest should still have.
 */
using Kestrix.GameHost;
using MongoDB.Bson;

namespace GameHost.Tests.Entities;

public sealed class KeptValuesTests : IDisposable {
    readonly TestCluster cluster = new();

    public void Dispose() => cluster.Dispose();

    /// <summary>A newer release has given each chest a lock, and weighs one in words. An older one plays on with them, and then the newer one again.</summary>
    [Fact]
    public void What_an_older_release_cant_read_stays_with_its_thing() {
        GameServer town = cluster.Start();
        Hoard? hoard = null;
        town.CreatePersistentEntity<Hoard>("Hoard", "h", null, static fresh => {
            fresh.Chest = new Chest { Weight = 1 };
            fresh.Cellars[1] = [new Chest { Weight = 2 }, new Chest { Weight = 3 }, new Chest { Weight = 4 }];
        }, (_, _, created) => hoard = created);
        // Returns only when the store has answered, so that the document can be read right after
        // it.
        void Save() {
            bool isOver = false;
            hoard!.SaveEntity((_, _) => isOver = true);
            cluster.PollUntil(() => isOver);
        }
        cluster.PollUntil(() => hoard != null);
        hoard!.Destroy(true);
        // The last save must be in the store before the document is edited below, or it would
        // overwrite the edits.
        cluster.PollUntil(town.CheckGameServerCanClose);

        BsonDocument stored = cluster.Store["entities", "h"]!;
        BsonArray cellar = stored["Cellars"]["1"].AsBsonArray;
        // The lock names the weight that the chest had at first, so it tells which chest is which
        // after weights and places have changed.
        foreach (BsonValue chest in cellar.Append(stored["Chest"])) chest["Lock"] = $"of {chest["Weight"]}";
        cellar[1]["Weight"] = "heavy";
        hoard = null;
        town.CreateEntityFromDb("Hoard", "h", (_, _, loaded) => hoard = (Hoard?)loaded);
        cluster.PollUntil(() => hoard != null);

        string Stored() => string.Join(' ', cluster.Store["entities", "h"]!["Cellars"].AsBsonDocument.Elements
            .SelectMany(static one => one.Value.AsBsonArray, static (one, chest) =>
                $"{one.Name}:{chest["Weight"]}/{chest.AsBsonDocument.GetValue("Lock", "-")}"));
        var chests = hoard!.Cellars[1]!;
        chests.Insert(0, new Chest { Weight = 9 });
        chests[1]!.Weight = 5;
        Save();
        // The new chest moved the others up by one, so index 1 is the one that weighed 2. The
        // unreadable "heavy" is kept, as nobody has set that weight.
        Assert.Equal("1:9/- 1:5/of 2 1:heavy/of 3 1:4/of 4", Stored());
        Chest last = chests[3]!;
        chests.RemoveAt(3);
        hoard.Cellars[2] = [last];
        hoard.Chest = new Chest { Weight = 1 };                         // another one, where the first was
        // Saved with 6 first, since the property already reads as 0 and setting 0 at once would
        // not change it.
        chests[2]!.Weight = 6;
        Save();
        chests[2]!.Weight = 0;                                          // what it had for "heavy"
        Save();
        // The chest that weighed 4 took its lock along to cellar 2, and a weight that was really
        // set has replaced "heavy".
        Assert.Equal("1:9/- 1:5/of 2 1:0/of 3 2:4/of 4", Stored());
        Assert.False(cluster.Store["entities", "h"]!["Chest"].AsBsonDocument.Contains("Lock"));
    }
}
