using MessagePack.Formatters;

namespace MessagePack;

/// <summary>Finds formatters for types that are known only when the program runs.</summary>
public interface IFormatterResolverExt {
    /// <summary>None when this resolver doesn't serve the type.</summary>
    IMessagePackFormatterExt? GetFormatterExt(Type type);
}

/// <summary>Marks an enumeration that travels as its number and has a formatter of its own.</summary>
[AttributeUsage(AttributeTargets.Enum)]
public sealed class MessagePackEnumAttribute : Attribute;
