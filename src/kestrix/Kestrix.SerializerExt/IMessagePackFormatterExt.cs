namespace MessagePack.Formatters;

/// <summary>A formatter for values whose type is known only when the program runs.</summary>
public interface IMessagePackFormatterExt {
    void SerializeExt(ref MessagePackWriter writer, object? value, MessagePackSerializerOptions options);
    object? DeserializeExt(ref MessagePackReader reader, MessagePackSerializerOptions options);
}
