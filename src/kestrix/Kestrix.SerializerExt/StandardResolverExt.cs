/*
 * Offers MessagePack's built-in formatters to callers that hold only a Type, while generic
 * look-ups go straight to StandardResolver. GetFormatterExt closes Wrap over the type by
 * reflection, and Wrap puts the typed formatter into an adapter that casts from and to object.
 */
using System.Reflection;
using MessagePack.Formatters;

namespace MessagePack.Resolvers;

/// <summary>The serializer's standard resolver, with its built-in types also found at run time.</summary>
public sealed class StandardResolverExt : IFormatterResolver, IFormatterResolverExt {
    static readonly MethodInfo wrap = typeof(StandardResolverExt).GetMethod(nameof(Wrap), BindingFlags.NonPublic | BindingFlags.Static)!;

    public static readonly StandardResolverExt Instance = new();

    StandardResolverExt() { }

    public IMessagePackFormatter<T>? GetFormatter<T>() => StandardResolver.Instance.GetFormatter<T>();

    /// <summary>
    /// Null means no built-in formatter and lets ResolverRegistry try its next resolver; a hit is
    /// cached there, so later look-ups skip the reflection.
    /// </summary>
    public IMessagePackFormatterExt? GetFormatterExt(Type type) => (IMessagePackFormatterExt?)wrap.MakeGenericMethod(type).Invoke(null, null);

    static IMessagePackFormatterExt? Wrap<T>() {
        if (typeof(T) == typeof(object)) return new BuiltinFormatterExt<object?>(PrimitiveObjectFormatter.Instance);
        return BuiltinResolver.Instance.GetFormatter<T>() is { } formatter ? new BuiltinFormatterExt<T>(formatter) : null;
    }

    sealed class BuiltinFormatterExt<T>(IMessagePackFormatter<T> formatter) : IMessagePackFormatterExt {
        /// <summary>
        /// The cast unboxes exactly: a boxed int given to the formatter for long throws
        /// InvalidCastException.
        /// </summary>
        public void SerializeExt(ref MessagePackWriter writer, object? value, MessagePackSerializerOptions options) =>
            formatter.Serialize(ref writer, (T)value!, options);
        public object? DeserializeExt(ref MessagePackReader reader, MessagePackSerializerOptions options) => formatter.Deserialize(ref reader, options);
    }
}
