using System.Runtime.CompilerServices;
using Kestrix.Property.Server;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// What the store has of a thing beyond what its class reads: values of a type that the class no longer has, and those that it doesn't know. They are
/// stored again with the thing, wherever it is by then, until the program sets them: another release may be able to read them.
/// </summary>
static class KeptValues {
    // Each value, and what the class has in its place; nothing when it has no place for it.
    static readonly ConditionalWeakTable<object, Dictionary<string, (BsonValue Stored, BsonValue? Read)>> all = [];

    /// <summary>Compares what is stored of a thing, and of all in it, with what has been read.</summary>
    public static void Note(BsonDocument stored, PropertyDocument read) {
        Dictionary<string, (BsonValue, BsonValue?)> kept = [];
        foreach (BsonElement one in stored) {
            if (!read.TryGetValue(one.Name, out object? value)) kept[one.Name] = (one.Value, null);
            else if (!IsRead(one.Value, value)) kept[one.Name] = (one.Value, PropertyDocuments.ToBson(value));
        }
        if (kept.Count > 0) all.AddOrUpdate(read.Holder, kept);
    }

    /// <summary>Things in a value keep themselves what was not read of them.</summary>
    static bool IsRead(BsonValue stored, object? read) {
        if (stored is BsonDocument document && read is PropertyDocument thing) {
            Note(document, thing);
            return true;
        }
        if (stored is not BsonArray list || read is not object?[] elements) return IsSame(stored, PropertyDocuments.ToBson(read));
        int next = 0;
        foreach (BsonValue one in list) if (next < elements.Length && IsRead(one, elements[next])) next++;
        return next == list.Count;
    }

    // Numbers by value, however wide they are.
    static bool IsSame(BsonValue one, BsonValue other) => one switch {
        BsonDocument document => other is BsonDocument same && document.ElementCount == same.ElementCount
            && document.All(each => same.TryGetValue(each.Name, out BsonValue? value) && IsSame(each.Value, value)),
        BsonArray list => other is BsonArray same && list.Count == same.Count && list.Zip(same).All(static pair => IsSame(pair.First, pair.Second)),
        _ => one.CompareTo(other) == 0
    };

    /// <summary>Whether something is kept of a thing, or of what is in it.</summary>
    public static bool AreIn(object? value) => value switch {
        Dictionary<string, object?> document => document is PropertyDocument { Holder: var holder } && all.TryGetValue(holder, out _)
            || document.Values.Any(AreIn),
        object?[] list => list.Any(AreIn),
        _ => false
    };

    /// <summary>Adds to a thing's document, as it is now, what is kept of it.</summary>
    public static void AddTo(BsonDocument now, object holder) {
        if (!all.TryGetValue(holder, out Dictionary<string, (BsonValue Stored, BsonValue? Read)>? kept)) return;
        foreach ((string name, (BsonValue stored, BsonValue? read)) in kept) {
            BsonValue? value = now.GetValue(name, null);
            if (value == null ? read == null : read != null && IsSame(read, value)) now[name] = stored;
            else if (value is BsonArray list && stored is BsonArray before && read is BsonArray some && before.Count > some.Count)
                now[name] = new BsonArray(list.Concat(before.Where(one =>
                    !some.Any(other => one is BsonDocument ? other is BsonDocument : IsSame(one, other)))));
            else kept.Remove(name); // the program has set it
        }
    }
}
