/*
 * Writes and reads single values through the formatter that ResolverRegistry finds: by the value's
 * runtime type when writing, by the declared type when reading.
 */
using MessagePack.Formatters;
using MessagePack.Resolvers;

namespace MessagePack;

public static class MessagePackSerializerExt {
    extension(MessagePackSerializer) {
        /// <summary>Writes one value by the type that it has now.</summary>
        public static void SerializeExt(Type type, ref MessagePackWriter writer, object? obj, MessagePackSerializerOptions? options = null) {
            // Null has no runtime type to look up, so it becomes nil before the registry is asked.
            if (obj == null) writer.WriteNil();
            else ResolverRegistry.Instance.GetFormatterExt(obj.GetType()).SerializeExt(ref writer, obj, options ?? MessagePackSerializer.DefaultOptions);
        }

        /// <summary>Reads one value as the declared type.</summary>
        public static object? DeserializeExt(Type type, ref MessagePackReader reader, MessagePackSerializerOptions? options = null) =>
            ResolverRegistry.Instance.GetFormatterExt(type).DeserializeExt(ref reader, options ?? MessagePackSerializer.DefaultOptions);
    }
}
