using MessagePack.Formatters;

namespace MessagePack.Resolvers;

/// <summary>Makes the formatters of a fixed set of types.</summary>
public interface IFormatterTable {
    /// <summary>A new formatter, or none for a type outside the set.</summary>
    static abstract object? GetFormatter(Type type);
}

/// <summary>A resolver over one table, for types known when compiling and for those known only at run time.</summary>
public abstract class TableResolver<TTable> : IFormatterResolver, IFormatterResolverExt where TTable : IFormatterTable {
    public IMessagePackFormatter<T>? GetFormatter<T>() => FormatterCache<T>.Formatter;

    public IMessagePackFormatterExt? GetFormatterExt(Type type) => (IMessagePackFormatterExt?)TTable.GetFormatter(type);

    static class FormatterCache<T> {
        public static readonly IMessagePackFormatter<T>? Formatter = (IMessagePackFormatter<T>?)TTable.GetFormatter(typeof(T));
    }
}
