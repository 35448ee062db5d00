using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// A stored document beside what the entity's class has read of it. Values of a type that the class no longer has, and those that it doesn't know, are stored
/// again as they were until the program sets them: another release may be able to read them.
/// </summary>
sealed class KeptValues {
    readonly BsonDocument stored, read;

    KeptValues(BsonDocument stored, BsonDocument read) => (this.stored, this.read) = (stored, read);

    /// <summary>None when the class has read all of it.</summary>
    public static KeptValues? Of(BsonDocument stored, BsonDocument read) =>
        read.All(one => !stored.TryGetValue(one.Name, out BsonValue? before) || IsWhole(before, one.Value)) ? null : new(stored, read);

    static bool IsWhole(BsonValue stored, BsonValue read) =>
        stored is BsonDocument all && read is BsonDocument known
            ? all.All(one => known.TryGetValue(one.Name, out BsonValue? value) && IsWhole(one.Value, value))
            : IsSame(stored, read);

    // Numbers by value, however wide they are.
    static bool IsSame(BsonValue one, BsonValue other) => one switch {
        BsonDocument document => other is BsonDocument same && document.ElementCount == same.ElementCount
            && document.All(each => same.TryGetValue(each.Name, out BsonValue? value) && IsSame(each.Value, value)),
        BsonArray list => other is BsonArray same && list.Count == same.Count && list.Zip(same).All(static pair => IsSame(pair.First, pair.Second)),
        _ => one.CompareTo(other) == 0
    };

    /// <summary>The document to store, of an entity that is like this now.</summary>
    public BsonDocument With(BsonDocument now) {
        foreach (BsonElement one in now.ToArray())
            if (stored.TryGetValue(one.Name, out BsonValue? before) && read.TryGetValue(one.Name, out BsonValue? then))
                now[one.Name] = Merge(before, then, one.Value);
        return now;
    }

    static BsonValue Merge(BsonValue stored, BsonValue read, BsonValue now) {
        if (IsSame(read, now)) return stored;
        if (stored is BsonArray all && read is BsonArray some && now is BsonArray list)
            return all.Count == some.Count ? now : new BsonArray(list.Concat(all.Where(one => !some.Any(other => IsRead(one, other)))));
        if (stored is not BsonDocument before || read is not BsonDocument then || now is not BsonDocument document) return now;
        var merged = new BsonDocument();
        foreach (BsonElement one in document) {
            bool wasThere = before.TryGetValue(one.Name, out BsonValue? value) & then.TryGetValue(one.Name, out BsonValue? known);
            merged[one.Name] = wasThere ? Merge(value!, known!, one.Value) : one.Value;
        }
        foreach (BsonElement one in before) if (!then.Contains(one.Name) && !merged.Contains(one.Name)) merged[one.Name] = one.Value;
        return merged;
    }

    static bool IsRead(BsonValue stored, BsonValue read) => stored is BsonDocument ? read is BsonDocument : IsSame(stored, read);
}
