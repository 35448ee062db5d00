using System.Collections.Concurrent;
using MessagePack.Formatters;

namespace MessagePack.Resolvers;

/// <summary>
/// The process's resolvers for values of unknown type, in the order of their registration. Register before the first look-up:
/// a formatter that was found once stays.
/// </summary>
public sealed class ResolverRegistry {
    readonly List<IFormatterResolverExt> resolvers = [];
    readonly ConcurrentDictionary<Type, IMessagePackFormatterExt> cachedFormatters = new();

    public static ResolverRegistry Instance { get; } = new();

    ResolverRegistry() { }

    public void Register(IFormatterResolverExt resolver) => resolvers.Add(resolver);

    public IMessagePackFormatterExt GetFormatterExt(Type type) {
        if (cachedFormatters.TryGetValue(type, out IMessagePackFormatterExt? formatter)) return formatter;
        foreach (IFormatterResolverExt resolver in resolvers) {
            formatter = resolver.GetFormatterExt(type);
            if (formatter != null) return cachedFormatters.GetOrAdd(type, formatter);
        }
        throw new InvalidOperationException($"no formatter found for type: {type.FullName}");
    }

    public IMessagePackFormatterExt GetFormatterExt<T>() => Cache<T>.Formatter ??= GetFormatterExt(typeof(T));

    static class Cache<T> {
        public static IMessagePackFormatterExt? Formatter;
    }
}
