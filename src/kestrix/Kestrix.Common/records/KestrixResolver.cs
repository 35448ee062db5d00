using MessagePack.Formatters;
using MessagePack.Resolvers;

namespace Kestrix.Common;

/// <summary>Finds the formatters of the loosely typed collections that the framework itself sends.</summary>
public sealed class KestrixResolver : TableResolver<KestrixResolverGetFormatterHelper> {
    public static readonly KestrixResolver Instance = new();

    KestrixResolver() { }
}

public sealed class KestrixResolverGetFormatterHelper : IFormatterTable {
    static readonly Dictionary<Type, Func<object>> s_lookup = new() {
        [typeof(List<object>)] = static () => new ListFormatterExt<object>(),
        [typeof(List<Dictionary<string, object>>)] = static () => new ListFormatterExt<Dictionary<string, object>>(),
        [typeof(Dictionary<string, object>)] = static () => new DictionaryFormatterExt<string, object>(),
        [typeof(Dictionary<int, string>)] = static () => new DictionaryFormatterExt<int, string>(),
    };

    public static object? GetFormatter(Type type) => s_lookup.TryGetValue(type, out Func<object>? create) ? create() : null;
}
