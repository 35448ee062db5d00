using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>What all operations of a store have in common.</summary>
public abstract class StoreOptions {
    /// <summary>Operations with the same key run in their order. The id of the entity concerned, or none.</summary>
    public string? StrandKey;
}

public sealed class InsertOneOptions : StoreOptions {
    /// <summary>The answer waits until most copies of the store have it.</summary>
    public bool WriteMajority;
}

public sealed class DeleteOptions : StoreOptions {
    public bool Multi;
    public bool WriteMajority;
}

public sealed class FindAndModifyOptions : StoreOptions {
    /// <summary>Fields to give back (1) or to leave out (0).</summary>
    public Dictionary<string, int>? Projection;

    /// <summary>Inserts when nothing matches.</summary>
    public bool Upsert;

    /// <summary>Gives the document back as it is afterwards.</summary>
    public bool New;
    public bool Remove;
    public bool Replace;
    public BsonDocument? Sort;
    public bool WriteMajority;
    public BsonDocument? ArrayFilters;
}

public sealed class UpdateOptions : StoreOptions {
    public bool Upsert;
    public bool Multi;
    public BsonDocument? Hint;
    public bool WriteMajority;
    public BsonDocument? ArrayFilters;
    public bool Replace;
}

public sealed class FindOptions : StoreOptions {
    public Dictionary<string, int>? Projection;
    public int Limit = 1;
    public int Skip;
    public ReadPreferenceMode ReadPrefMode = ReadPreferenceMode.Primary;
    public BsonDocument? Hint;
    public BsonDocument? Sort;
}

public sealed class CountOptions : StoreOptions {
    public int Limit;
    public int Skip;
    public BsonDocument? Hint;
}
