using MessagePack.Resolvers;

namespace Kestrix.GameHost;

/// <summary>Finds the formatters of the game host's own records. It has none yet: what it shares with the client the common resolver serves.</summary>
public sealed class KestrixGameHostGeneratedResolver : TableResolver<KestrixGameHostGeneratedResolverGetFormatterHelper> {
    public static readonly KestrixGameHostGeneratedResolver Instance = new();

    KestrixGameHostGeneratedResolver() { }
}

public sealed class KestrixGameHostGeneratedResolverGetFormatterHelper : IFormatterTable {
    public static object? GetFormatter(Type type) => null;
}
