using Kestrix.Property.Server;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>Turns properties into documents and back, with the kinds of values that the property layer expects of a store.</summary>
static class PropertyDocuments {
    public static BsonValue ToBson(object? value) => value switch {
        null => BsonNull.Value,
        string text => new BsonString(text),
        bool flag => flag ? BsonBoolean.True : BsonBoolean.False,
        int number => new BsonInt32(number),
        long number => new BsonInt64(number),
        ulong number => new BsonInt64(unchecked((long)number)), // its bits; it comes back the same way
        uint number => new BsonInt64(number),
        float or double => new BsonDouble(Convert.ToDouble(value)),
        byte[] bytes => new BsonBinaryData(bytes),
        Enum number => ToBson(Convert.ChangeType(number, Enum.GetUnderlyingType(number.GetType()))),
        short or ushort or byte or sbyte => new BsonInt32(Convert.ToInt32(value)),
        Dictionary<string, object?> entries => ToDocument(entries),
        object?[] list => new BsonArray(list.Select(ToBson)),
        _ => throw new ArgumentException($"a {value.GetType()} can't be stored", nameof(value)),
    };

    /// <summary>No store takes a name with a zero in it, and with one that a player has made up nothing of the entity could be saved any more.</summary>
    static BsonDocument ToDocument(Dictionary<string, object?> entries) {
        BsonDocument document = [];
        foreach ((string name, object? value) in entries) document[name.Replace("\0", "")] = ToBson(value);
        if (entries is PropertyDocument { Holder: var holder }) KeptValues.AddTo(document, holder);
        return document;
    }

    public static Dictionary<string, object?> ToDictionary(BsonDocument document) =>
        document.ToDictionary(element => element.Name, element => ToValue(element.Value));

    static object? ToValue(BsonValue value) => value switch {
        BsonDocument document => ToDictionary(document),
        BsonArray list => list.Select(ToValue).ToArray(),
        BsonBinaryData bytes => new Dictionary<string, object?> { ["Data"] = bytes.Bytes },
        BsonInt32 number => (long)number.Value,
        BsonInt64 number => number.Value,
        BsonDouble number => number.Value,
        BsonBoolean flag => flag.Value,
        BsonString text => text.Value,
        BsonNull => null,
        _ => value, // no property holds it, so only this one is left out
    };
}
