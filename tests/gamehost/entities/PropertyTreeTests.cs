/*
 * Puts random changes through a tree of nested objects, lists and dictionaries and checks that all
 * copies agree with it. Dice makes chests and numbers from a seed, Change applies one random step
 * to a Hoard, and Show turns a server tree or a client tree into the same text. The main test
 * forwards each change to a HoardOnClient and compares after every step. At the end it makes one
 * copy from a migration image and one from the store, and goes on changing both.
 */
using System.Collections;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Server = Kestrix.Property.Server;

namespace GameHost.Tests.Entities;

/// <summary>A property may hold anything inside anything.</summary>
public partial class Hoard(string? id) : ServerEntity(id) {
    /// <summary>
    /// Shared by all server properties here, so everything is both saved and sent to clients, and
    /// one text fits all copies.
    /// </summary>
    internal const uint All = PropertyFlag.PERSISTENT | PropertyFlag.OTHER_CLIENTS;

    [Property(All)] public partial Chest? Chest { get; set; }
    [Property(All)] public partial Server.PropertyDict<int, Server.PropertyList<Chest>> Cellars { get; set; } = [];

    public Action<PropertyChange>? Changed { get; set; }
    public override uint GetSaveIntervalSeconds() => 600;
    /// <summary>
    /// Changes anywhere in the tree arrive here, also those deep in a chest, which is how the test
    /// can pass them on to the client.
    /// </summary>
    public override void OnCustomTypePropertiesChanged(in PropertyChange change) => Changed?.Invoke(change);
}

public enum Metal : byte { Iron, Gold }

public partial class Chest : Server.PropertyObject {
    [Property(Hoard.All)] public partial Metal Metal { get; set; }
    [Property(Hoard.All)] public partial double Weight { get; set; }
    [Property(Hoard.All)] public partial ulong Seal { get; set; }
    [Property(Hoard.All)] public partial Chest? Inner { get; set; }
    [Property(Hoard.All)] public partial Server.PropertyDict<string, byte[]>? Letters { get; set; }
}

public class HoardOnClient(string? id) : ClientEntity(id) {
    [Property(0)] public ChestOnClient? Chest;
    [Property(0)] public PropertyDict<int, PropertyList<ChestOnClient>>? Cellars;
}

/// <summary>
/// Mirrors Chest name by name. Show lists the values in the order of their names, so a property
/// added on one side only makes the texts differ.
/// </summary>
public class ChestOnClient : PropertyObject {
    [Property(0)] public Metal Metal;
    [Property(0)] public double Weight;
    [Property(0)] public ulong Seal;
    [Property(0)] public ChestOnClient? Inner;
    [Property(0)] public PropertyDict<string, byte[]>? Letters;
}

public sealed class PropertyTreeTests : IDisposable {
    readonly TestCluster cluster = new();

    public void Dispose() => cluster.Dispose();

    /// <summary>All that is in it, the same for a server's things and a client's.</summary>
    static string Show(object? value) => value switch {
        null => "-",
        byte[] bytes => Convert.ToHexString(bytes),
        IDictionary or string => $"{value}",
        ICustomDictClient => "{" + string.Join(' ', ((IEnumerable)value).Cast<dynamic>().Select(Entry).Order()) + "}",
        ICustomListClient => $"[{string.Join(' ', ((IEnumerable)value).Cast<object?>().Select(Show))}]",
        IPropertyContainer => $"({string.Join(' ', Values(value).Select(Show))})",
        _ => $"{value}",
    };

    /// <summary>
    /// Show sorts these texts, since two dictionaries with the same entries may list them in
    /// another order. The entry is dynamic because key and value types differ by dictionary.
    /// </summary>
    static string Entry(dynamic entry) => $"{entry.Key}:{Show((object?)entry.Value)}";

    /// <summary>
    /// Read through the property descriptors, so server and client types need no common class.
    /// Sorted by name, a golden chest with seal 3, weight 2 and nothing inside becomes "(- - Gold 3
    /// 2)".
    /// </summary>
    static IEnumerable<object?> Values(object container) =>
        from property in TypeFieldCache.GetTypeProperties(container.GetType()).PropertDiscriptors
        where !property.Name.StartsWith('_')
        orderby property.Name
        select property.Access.Get(container);

    /// <summary>
    /// The same seed gives the same sequence, so a failing case can be run again with the same
    /// changes.
    /// </summary>
    sealed class Dice(int seed) {
        readonly Random random = new(seed);
        public int Next(int sides) => random.Next(sides);

        /// <summary>
        /// One in five is null. Inner stops at depth 2, so a new chest is at most three levels
        /// deep. Weights are quarters, which a double holds exactly, and the seals lie at the top
        /// of the ulong range, beyond what a signed 64-bit number holds.
        /// </summary>
        public Chest? Chest(int depth = 0) => Next(5) == 0 ? null : new Chest {
            Metal = (Metal)Next(2),
            Weight = Next(9) / 4.0,
            Seal = ulong.MaxValue - (ulong)Next(3),
            Inner = depth < 2 ? Chest(depth + 1) : null,
            Letters = Next(2) == 0 ? null : new Server.PropertyDict<string, byte[]> { ["a"] = [1], ["b"] = null },
        };
    }

    /// <summary>
    /// Makes one step at most. If the case that was drawn has nothing to work on, the hoard stays
    /// as it is, and the comparison after it must hold all the same.
    /// </summary>
    static void Change(Hoard hoard, Dice dice) {
        IEnumerable<Chest?> outer = hoard.Cellars.Values.SelectMany(cellar => cellar ?? []).Prepend(hoard.Chest);
        // Looks three levels down. Chests can become deeper than that through case 9, but those
        // are not picked themselves.
        Chest?[] chests = [.. outer.SelectMany(chest => new[] { chest, chest?.Inner, chest?.Inner?.Inner }).Where(chest => chest != null)];
        Chest? some = chests.Length == 0 ? null : chests[dice.Next(chests.Length)];
        int key = dice.Next(4);
        Server.PropertyList<Chest>? cellar = (Server.PropertyList<Chest>?)hoard.Cellars.GetValueOrDefault(key);
        switch (dice.Next(14)) {
            case 0: hoard.Chest = dice.Chest(); break;
            case 1: hoard.Cellars[key] = [dice.Chest(), dice.Chest()]; break;
            case 2: hoard.Cellars.Remove(key); break;
            // Clearing everything comes about once in 14 * 9 = 126 steps, as does replacing the
            // dictionary in the next case, so the hoard has time to grow in between.
            case 3: if (dice.Next(9) == 0) hoard.Cellars.Clear(); break;
            case 4: if (dice.Next(9) == 0) hoard.Cellars = new Server.PropertyDict<int, Server.PropertyList<Chest>> { [key] = [dice.Chest()] }; break;
            case 5: cellar?.Add(dice.Chest()); break;
            case 6: cellar?.Insert(dice.Next(cellar.Count + 1), dice.Chest()); break;
            // Count + 1 sides, because inserting behind the last element is allowed as well.
            case 7 when cellar is { Count: > 0 }: cellar[dice.Next(cellar.Count)] = dice.Chest(); break;
            case 8 when cellar is { Count: > 0 }: cellar.RemoveAt(dice.Next(cellar.Count)); break;
            case 9 when some != null: some.Inner = dice.Chest(1); break;
            case 10 when some != null: (some.Weight, some.Seal, some.Metal) = (dice.Next(9), (ulong)dice.Next(9), (Metal)dice.Next(2)); break;
            case 11 when some != null: some.Letters = new Server.PropertyDict<string, byte[]> { ["c"] = [7] }; break;
            case 12 when some?.Letters != null: some.Letters[$"{dice.Next(5)}"] = [(byte)dice.Next(9)]; break;
            case 13 when some?.Inner is { } inner && cellar != null: // from one place to another
                // Has to leave its old place before it gets a new one, since a container that is
                // still somewhere is refused elsewhere.
                some.Inner = null;
                cellar.Add(inner);
                break;
        }
    }

    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    public void Many_changes_reach_a_client_a_store_and_another_server(int seed) {
        GameServer town = cluster.Start();
        var dice = new Dice(seed);
        Hoard? hoard = null;
        town.CreatePersistentEntity<Hoard>("Hoard", "h", null, hoard => hoard.Chest = dice.Chest(), (_, _, created) => hoard = created);
        cluster.PollUntil(() => hoard != null);
        (byte[] image, int length) = hoard!.GetOtherPropertyBytes();
        var seen = new HoardOnClient("h");
        // Only the first length bytes are the image, as the pooled array may be longer.
        seen.PutProperties(image.AsMemory(0, length));
        IOManager.ArrayPool.Return(image);
        hoard.Changed = change => {
            if (!PropertyFlag.IsOtherClient(change.Flag)) return;
            // Gets a copy of the payload, so the client's change does not depend on the server's
            // buffer.
            seen.HandlePropertyChange(new PropertyChange(0, change.OpType, change.PropertyId, 0, default, change.WritePayload.ToArray()), false);
        };
        for (int i = 0; i < 500; i++) {
            Change(hoard, dice);
            // Checked after each of the 500 steps, since a later change could replace a wrong part
            // and hide the mistake.
            Assert.Equal(Show(hoard), Show(seen));
        }

        string last = Show(hoard);
        // Needs another id because "h" is still on this server, so the image is taken without one.
        var moved = town.CreateEntityInternal<Hoard>("Hoard", "other", null, hoard.GetPropertyBytesForMigrating(true), null, CreateEntityFlag.TELEPORT);
        Assert.Equal(last, Show(moved));
        ServerEntity? loaded = null;
        // The hoard is still alive and has changes that are not in the store. The load saves and
        // ends it first, so the loaded one must equal the last state.
        town.CreateEntityFromDb("Hoard", "h", (_, _, entity) => loaded = entity);
        cluster.PollUntil(() => loaded != null);
        Assert.Equal(last, Show(loaded));
        foreach (Hoard again in new[] { moved, (Hoard)loaded! }) {
            // A copy may look right and still have broken ids inside. Changing it further would
            // then throw or record a failure.
            for (int i = 0; i < 50; i++) Change(again, dice); // ids are whole again
        }
        Assert.Empty(cluster.Runtime.Failures);
    }
}
