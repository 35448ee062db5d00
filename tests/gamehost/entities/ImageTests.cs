/*
 * Compares entities on a game server with copies made of them: a client object filled from an
 * image and kept current by change messages, and entities created from migration images. The two
 * Show overloads turn a server fisher and a client fisher into the same line of text, so one
 * string comparison covers mood, coins, bag, log and boat. Other tests check that a container has
 * one place in the tree and that changes seen by a hook allocate no memory. xunit builds a new
 * instance of the class for each test, so each has a cluster of its own.
 */
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Property.Client;
using Kestrix.Property.Common;

namespace GameHost.Tests.Entities;

public sealed class ImageTests : IDisposable {
    readonly TestCluster cluster = new();
    readonly GameServer town;

    public ImageTests() => town = cluster.Start();

    public void Dispose() => cluster.Dispose();

    /// <summary>
    /// Without an image the fisher starts empty. With an image, a null id lets the entity take the
    /// id that the image carries.
    /// </summary>
    Fisher Arrive(string? id, byte[]? image) => town.CreateEntityInternal<Fisher>("Fisher", id, null, image, null, CreateEntityFlag.TELEPORT);

    static string Show(Fisher fisher) {
        string bag = string.Join(',', fisher.Bag.Select(fish => $"{fish.Key}:{fish.Value?.Kind}"));
        return $"{fisher.Mood} {fisher.Coins} {bag} {string.Join(',', fisher.Log)} {fisher.Boat.Holes}";
    }

    static string Show(FisherOnClient fisher) {
        string bag = string.Join(',', fisher.Bag!.Select(fish => $"{fish.Key}:{fish.Value?.Kind}"));
        return $"{fisher.Mood} {fisher.Coins} {bag} {string.Join(',', fisher.Log!)} {fisher.Boat.Holes}";
    }

    [Fact]
    public void A_client_keeps_up_with_every_change() {
        Fisher fisher = Arrive("f", null);
        fisher.Bag["old"] = new Fish { Kind = "carp" };
        (byte[] image, int length) = fisher.GetOtherPropertyBytes();
        var seen = new FisherOnClient("f");
        // The pooled array may be longer than what was written to it, so only the first length
        // bytes belong to the image.
        seen.PutProperties(image.AsMemory(0, length));
        // Goes back only after the client has been filled, because the pool may hand the array to
        // somebody else from here on.
        IOManager.ArrayPool.Return(image);
        fisher.Changed = change => {
            // Changes that are not meant for other clients stop here, such as the eel's Weight
            // below, and the two texts must still agree.
            if (!PropertyFlag.IsOtherClient(change.Flag)) return;
            seen.HandlePropertyChange(new PropertyChange(0, change.OpType, change.PropertyId, 0, default, change.WritePayload.ToArray()), false);
        };
        // Compared before any change, so that a later difference must come from a change and not
        // from the image.
        Assert.Equal(Show(fisher), Show(seen));

        // Kept in a variable so that it can be changed while it is in the bag, taken out and put
        // back under another key.
        var eel = new Fish { Kind = "eel", Weight = 2 };
        Action[] changes = [
            () => fisher.Mood = "glad",
            () => fisher.Coins = 70000,
            () => fisher.Boat.Holes = 2,
            () => fisher.Bag["eel"] = eel,
            () => eel.Kind = "old eel",
            () => eel.Weight = 3,
            () => fisher.Bag["old"] = null,
            () => fisher.Bag.Remove("eel"),
            () => fisher.Bag["again"] = eel, // out of one place, it may go to another
            () => eel.Kind = "same eel",
            () => fisher.Log.Add(1),
            () => fisher.Log.Insert(0, 2),
            () => fisher.Log[1] = 3,
            () => fisher.Log.RemoveAt(0),
            () => fisher.Log = [5, 6],
            () => fisher.Log.Add(7),
            () => fisher.Bag.Clear(),
            () => fisher.Bag.Add("new", new Fish { Kind = "pike" }),
            () => fisher.Mood = null!,
        ];
        // Comparing after every single step makes a failure point at the change that caused it.
        foreach (Action change in changes) {
            change();
            Assert.Equal(Show(fisher), Show(seen));
        }
        // A null Mood prints as nothing but its space stays: the text is " 70000 new:pike 5,6,7
        // 2", which splits into "", "70000", "new:pike" and so on, with the bag at index 2.
        Assert.Equal("new:pike", Show(seen).Split(' ')[2]);
        Assert.Equal(0, seen.Bag!["new"]!.Weight); // only its owner knows
        Assert.Empty(cluster.Runtime.Failures);
    }

    [Fact]
    public void One_container_is_in_one_place() {
        Fisher fisher = Arrive("f", null);
        fisher.Bag["a"] = new Fish();
        // The fish already has its place under "a". The refusal must come before anything is
        // stored, so "b" may not exist afterwards.
        Assert.Throws<InvalidCustomTypeException>(() => fisher.Bag["b"] = fisher.Bag["a"]);
        Assert.False(fisher.Bag.ContainsKey("b"));
        Assert.Throws<ArgumentException>(() => fisher.Bag.Add("a", null));
        Assert.True(fisher.DebugQueryPropertyPathById(fisher.Bag["a"]!.GetPropertyId(), out string? path));
        // The path has a star where the key would be, so it does not tell which fish it was.
        Assert.Equal("Fisher.Bag.*", path);
        Assert.False(fisher.DebugQueryPropertyPathById(99, out _));
    }

    [Fact]
    public void A_change_that_is_seen_allocates_nothing() {
        var walker = town.CreateEntity<Walker>("Walker");
        int changes = 0;
        Assert.Equal(0, LeastAllocated(() => {
            // Starting from the negative count leaves just the changes of this run, however often
            // the action is run: from 300 to 600 it is -300 + 600 = 300.
            changes = -walker.Changes;
            for (int i = 1; i <= 100; i++) {
                walker.Steps += 1;
                // Literals need no new string, and each value differs from the one before it, also
                // between runs: one ends with "anna" and 100, the next begins with "berta" and 1.
                walker.Name = i % 2 == 0 ? "anna" : "berta";
                walker.Counts["steps"] = i;
            }
            changes += walker.Changes;
        }));
        // 100 rounds with three changes each.
        Assert.Equal(300, changes);
    }

    [Fact]
    public void An_image_moves_an_entity() {
        Fisher fisher = Arrive("f", null);
        (fisher.Mood, fisher.Boat.Holes) = ("tired", 4);
        fisher.Bag["eel"] = new Fish { Kind = "eel" };
        string shown = Show(fisher);
        // Both images are taken while the fisher still lives. The first one carries its id, the
        // second one is for an entity that gets another id.
        byte[] image = fisher.GetPropertyBytesForMigrating(false), nameless = fisher.GetPropertyBytesForMigrating(true);
        fisher.Destroy(false, EntityDestroyReason.MIGRATE);

        bool isNew = false;
        // The hook is static, so it is taken off again below. It must stay silent, since an entity
        // that arrives with an image is not a new one.
        Fisher.WhenCreated = _ => isNew = true;
        Fisher moved = Arrive(null, image), other = Arrive("g", nameless);
        Fisher.WhenCreated = null;
        Assert.Equal(("f", "g", false), (moved.Id, other.Id, isNew));
        Assert.Equal([moved, other], town.GetEntitys().OrderBy(entity => entity.Id));
        Assert.Equal(shown, Show(moved));
        // Both were made from the same fisher, yet a change to one's eel may not show in the
        // other's.
        moved.Bag["eel"]!.Kind = "big eel";
        Assert.Equal("eel", other.Bag["eel"]!.Kind);
        moved.Destroy(false);
        Assert.Null(town.GetEntity("f"));
    }
}
